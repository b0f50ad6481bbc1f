/*
 * Pages through the allocations of kind debt_offset, with a row for an earning's amount that went
 * to a debt and a closing note on when this happens. The shared list hook does the paging; load
 * fits its query to the wallet's request.
 */
import { formatUnixTime } from '@/account/wallet/dates';
import { formatFen } from '../../formats';
import type { PageQuery } from '../../requests/query';
import { HubList, useHubPages } from '../hub/HubList';
import { earningLabel } from './earningLabel';
import { listMyAllocations } from './tradeWallet';
import { WorkTitle } from './WorkTitle';
import styles from './wallet.module.css';

/**
 * Stands outside the component, so useHubPages gets the same function at every render. The request
 * calls its page number p.
 */
const load = ({ page: p, page_size }: Required<PageQuery>) =>
  listMyAllocations({ kind: 'debt_offset', p, page_size });

/** Earnings that have paid a debt. */
export function DebtOffsetsList() {
  const list = useHubPages(load);
  return (
    <>
      <HubList
        list={list}
        failureText="读取抵扣记录失败"
        emptyText="暂无抵扣记录。发生退款冲销后若产生欠款，后续收益会优先抵扣，抵扣明细会逐笔列在这里。"
      >
        {({ earning_id, template_id, order_ref, earning_type, amount_fen, create_time }) => (
          <div key={earning_id} className={styles.row}>
            <span className={styles.title}>
              <WorkTitle id={template_id} /> · {order_ref}
            </span>
            <small className="cx-note">{earningLabel(earning_type)}</small>
            <strong data-tone="err">−{formatFen(amount_fen)}</strong>
            <time className="cx-note">{formatUnixTime(create_time)}</time>
          </div>
        )}
      </HubList>
      <p className={`cx-note ${styles.aside}`}>
        抵扣发生在收益入账时：买家退款后若你已把这笔钱提走，会形成待追偿欠款，此后的新收益会优先用于抵扣，抵扣掉的部分不计入可提现。
      </p>
    </>
  );
}
