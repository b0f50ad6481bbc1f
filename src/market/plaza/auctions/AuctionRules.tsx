import { ChevronUp, Gavel } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { Popover } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { MKT_CLIENT_CONFIG_DEFAULTS, type MktClientConfig } from '../../clientConfig';
import { formatMktDuration } from '../../formats';
import styles from './auctions.module.css';

interface RuleLine {
  key: string;
  text: ReactNode;
  isWarning?: true;
}

export function auctionRuleLines(config: MktClientConfig): RuleLine[] {
  const period = formatMktDuration(config.auction_duration_value, config.auction_duration_unit);
  const window = formatMktDuration(config.bid_withdraw_window_value, config.bid_withdraw_window_unit);
  return [
    {
      key: 'period',
      text: (
        <>
          竞价期 <b>{period}</b>
        </>
      ),
    },
    {
      key: 'escrow',
      text: (
        <>
          出价<b>先付款托管</b>
        </>
      ),
    },
    {
      key: 'withdraw',
      text: (
        <>
          出价后 <b>{window}内可撤回</b>
        </>
      ),
    },
    {
      key: 'award',
      text: (
        <>
          卖家<b>手动择一</b>成交
        </>
      ),
    },
    {
      key: 'passed',
      text: (
        <>
          超时未选 / 零出价 <b>＝ 流拍</b>
        </>
      ),
      isWarning: true,
    },
  ];
}

const RuleList = ({ config }: { config: MktClientConfig }) => (
  <ul className={styles.rules}>
    {auctionRuleLines(config).map(({ key, text, isWarning }) => (
      <li key={key} data-warning={isWarning}>
        {text}
      </li>
    ))}
  </ul>
);

interface AuctionRulesPopoverProps {
  config?: MktClientConfig;
  onPin?(): void;
}

export function AuctionRulesPopover({
  config = MKT_CLIENT_CONFIG_DEFAULTS,
  onPin,
}: AuctionRulesPopoverProps) {
  const { button, popover } = usePopoverButton('dialog');
  return (
    <>
      <Button {...button} variant="secondary" size="sm" iconLeft={<Gavel />}>
        竞价规则
      </Button>
      <Popover {...popover} align="end">
        <div role="dialog" aria-label="竞价规则" className={`cx-panel ${styles.popover}`}>
          <h4>竞价规则</h4>
          <RuleList config={config} />
          {onPin && (
            <Button
              variant="secondary"
              size="sm"
              onClick={() => {
                popover.onClose();
                onPin();
              }}
            >
              固定显示
            </Button>
          )}
        </div>
      </Popover>
    </>
  );
}

export function AuctionRulesStrip({ config, onCollapse }: { config: MktClientConfig; onCollapse(): void }) {
  return (
    <div className={styles.strip}>
      <RuleList config={config} />
      <Button variant="ghost" size="sm" iconLeft={<ChevronUp />} onClick={onCollapse}>
        收起规则
      </Button>
    </div>
  );
}
