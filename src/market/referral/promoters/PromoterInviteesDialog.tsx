import { useCallback } from 'react';
import { formatUnixTime } from '@/account/wallet/dates';
import { Button } from '@/kit/controls/Button';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { type Column, Table } from '@/kit/lists/Table';
import { useQuotaMoney } from '../figures';
import { type PageRange, type PromoterInvitee, type PromoterRow, referralClient } from '../referralClient';
import { useReferralPages } from '../useReferralData';
import { DistributionPager, LoadFailure, StatusTag } from '../widgets';
import type { InviteeSource } from './PromoterPane';

function titleOf({ name }: PromoterRow, { type, label }: InviteeSource): string {
  if (type === 'default') return '邀请名单 — 默认推广';
  return `邀请名单 — ${name} · ${label ?? (type === 'link' ? '链接' : '暗号')}`;
}

interface PromoterInviteesDialogProps {
  row: PromoterRow;
  source: InviteeSource;
  onClose(): void;
}

/** Who came by a link or a secret code. */
export function PromoterInviteesDialog({ row, source, onClose }: PromoterInviteesDialogProps) {
  const { type, id } = source;
  const { items, loading, error, reload, pager } = useReferralPages(
    useCallback(
      (range: PageRange) =>
        referralClient.getPromoterInvitees({ ...range, material_type: type, material_id: id || undefined }),
      [type, id],
    ),
  );
  const money = useQuotaMoney();
  const columns: Column<PromoterInvitee>[] = [
    { title: '用户', cell: ({ username }) => username },
    { title: '注册时间', cell: ({ registered_at }) => formatUnixTime(registered_at) },
    {
      title: '有效',
      cell: ({ effective }) => (
        <StatusTag tone={effective ? 'ok' : 'muted'} label={effective ? '有效' : '未有效'} />
      ),
    },
    { title: '贡献收益', isAmount: true, cell: ({ revenue_quota }) => money(revenue_quota) },
  ];
  return (
    <GlobalModal
      open
      sub
      onClose={onClose}
      title={titleOf(row, source)}
      width={480}
      footer={
        <Button variant="secondary" onClick={onClose}>
          关闭
        </Button>
      }
    >
      <LoadFailure error={error} onRetry={reload} />
      <Table
        columns={columns}
        rows={items}
        keyOf={({ user_id }) => user_id}
        loading={loading}
        error={error}
        emptyText="暂无邀请用户"
      />
      <DistributionPager {...pager} />
    </GlobalModal>
  );
}
