/*
 * Shows a promoter's links and secret codes in one table, with what they brought and actions to
 * copy them, edit their remarks, show a poster or list the invitees. The two kinds share the
 * columns, and isLink decides wherever they differ. Posters and invitee lists are left to the
 * parent, which gets the link or the source through callbacks.
 */
import { useCallback } from 'react';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { type Column, Table } from '@/kit/lists/Table';
import { inviteLink, useQuotaMoney } from '../figures';
import { RemarkField } from '../RemarkField';
import styles from '../referral.module.css';
import { type PromotionMaterial, referralClient } from '../referralClient';
import { useReferralData } from '../useReferralData';
import { Day, LinkButton, LoadFailure, StatusTag } from '../widgets';
import type { InviteeSource } from './PromoterPane';

interface MaterialsProps {
  promoterId: number;
  affCode: string;
  onShowInvitees(source: InviteeSource): void;
  onShowPoster(link: string): void;
}

/**
 * Whatever isn't a link is treated as a secret code throughout this table.
 */
const isLink = ({ material_type }: PromotionMaterial) => material_type === 'link';

/** The links and secret codes of a promoter, and what each has brought. */
export function Materials({ promoterId, affCode, onShowInvitees, onShowPoster }: MaterialsProps) {
  // The callback is memoized so that the hook gets a new loader only when the promoter changes,
  // not at every render.
  const { data, loading, error, reload } = useReferralData(
    useCallback(() => referralClient.getPromoterMaterials(promoterId), [promoterId]),
  );
  const money = useQuotaMoney();
  // A link is put together here from the user's code and the material's seq: "ab12" and "7" give a
  // query of aff=ab12&t=7. It is empty as long as affCode is, and a secret code without content
  // gives an empty text too.
  const copiedText = (material: PromotionMaterial) =>
    isLink(material) ? inviteLink(affCode, material.seq) : (material.content ?? '');

  const columns: Column<PromotionMaterial>[] = [
    {
      title: '类型',
      cell: row => <StatusTag tone={isLink(row) ? 'ok' : 'muted'} label={isLink(row) ? '链接' : '暗号'} />,
    },
    {
      title: '内容',
      cell: row => {
        // The same text is shown and copied. While it is empty, the copy button is disabled.
        const text = copiedText(row);
        return (
          <span className={styles.content}>
            {isLink(row) ? <code title={text}>{text}</code> : text}
            {!isLink(row) && row.status !== 'active' && <StatusTag tone="muted" label="已下架" />}
            <LinkButton disabled={!text} onClick={() => copyWithToast(text, '已复制')}>
              复制
            </LinkButton>
          </span>
        );
      },
    },
    {
      title: '备注',
      // Links and codes have separate update calls, so the kind must pick the call; the id alone
      // doesn't tell which one is meant.
      cell: row => (
        <RemarkField
          remark={row.remark}
          emptyText="未备注"
          onSave={text =>
            isLink(row)
              ? referralClient.updatePromoterLink(row.material_id, text)
              : referralClient.updatePromoterCode(row.material_id, text)
          }
        />
      ),
    },
    { title: '创建时间', cell: row => <Day at={row.created_at} /> },
    { title: '邀请', isAmount: true, cell: row => row.invited },
    { title: '有效', isAmount: true, cell: row => row.effective },
    {
      title: '收益',
      isAmount: true,
      // A dash stands for no revenue, so zero isn't formatted as money.
      cell: ({ revenue_quota: quota }) => (quota > 0 ? <b>{money(quota)}</b> : '—'),
    },
    {
      title: '操作',
      // Only links can become a poster, and only once affCode is there, since the link is empty
      // before. The invitee list is labelled with the remark, or without one by the word for a
      // link or the code itself.
      cell: row => (
        <span className={styles.actions}>
          {isLink(row) && (
            <LinkButton
              disabled={!affCode}
              title={affCode ? undefined : '邀请码尚未就绪'}
              onClick={() => onShowPoster(copiedText(row))}
            >
              二维码/海报
            </LinkButton>
          )}
          <LinkButton
            onClick={() =>
              onShowInvitees({
                type: row.material_type,
                id: row.material_id,
                label: row.remark || (isLink(row) ? '链接' : row.content),
              })
            }
          >
            名单
          </LinkButton>
        </span>
      ),
    },
  ];
  // The row key joins type and id, so a link and a code with the same id remain two rows.
  return (
    <>
      <LoadFailure error={error} onRetry={reload} />
      <Table
        columns={columns}
        rows={data?.items ?? []}
        keyOf={row => `${row.material_type} ${row.material_id}`}
        loading={loading}
        error={error}
        emptyText="还没有推广方式,点操作里的「新链接」或「关联暗号」"
      />
    </>
  );
}
