/*
 * Shows how the rebate on top-ups is divided for one invitee, and lets the user change the
 * division for what that invitee's own invitees bring. Ratios arrive and leave as fractions, while
 * the texts and the slider work in percent, where the two shares add up to relationPoolPercent.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Slider } from '@/kit/controls/Slider';
import { formatRatio, ratioToPercent, restOf } from '../figures';
import styles from '../referral.module.css';
import { type Invitee, type InviteRebateSummary, referralClient } from '../referralClient';
import { useSaving } from '../useSaving';
import { LinkButton, StatusTag } from '../widgets';

/** What a top-up by an invitee's invitee brings, in percent: their inviter and the agent above share it. */
export const relationPoolPercent = 10;

/** Who gets how much when this invitee tops up, or somebody whom they invited. */
export function InviteeRatio({ invitee, onEdit }: { invitee: Invitee; onEdit(): void }) {
  // For an invitee's invitee the applied ratio is the user's own share, and the inviter in between
  // gets the rest: 0.04 shows as 4% and 6%. There is nothing to adjust in such a row.
  if (invitee.level === 2) {
    return (
      <span className={styles.ratio}>
        <span>
          TA 充值 → 我拿 <b>{formatRatio(invitee.applied_ratio)}</b> · 上级拿{' '}
          <b>{restOf(relationPoolPercent, ratioToPercent(invitee.applied_ratio))}%</b>
        </span>
        {invitee.ratio_overridden && <StatusTag tone="warn" label="已单独设置" />}
      </span>
    );
  }
  // Here the ratio is the invitee's share, so the user's is the rest: 0.07 shows as 7% for them
  // and 3% for the user.
  const kept = ratioToPercent(invitee.child_l1_ratio);
  return (
    <span className={styles.ratio}>
      <span>
        TA 充值 → 我拿 <b>{formatRatio(invitee.applied_ratio)}</b>
      </span>
      <span>
        TA 下级充值 → 我拿 <b>{restOf(relationPoolPercent, kept)}%</b> · TA 拿 <b>{kept}%</b>{' '}
        <LinkButton onClick={onEdit}>调整</LinkButton>
      </span>
    </span>
  );
}

interface RatioEditorProps {
  invitee: Invitee;
  summary: Pick<InviteRebateSummary, 'agent_l2_base_ratio'>;
  onClose(): void;
}

export function RatioEditor({ invitee, summary, onClose }: RatioEditorProps) {
  const { user_id: id, username, child_l1_ratio, child_ratio_overridden } = invitee;
  // Holds the invitee's share in percent, not the user's. The prop is read only on mounting; later
  // changes to it don't move the slider.
  const [kept, setKept] = useState(ratioToPercent(child_l1_ratio));
  const { isSaving, save } = useSaving();
  // The user's highest share, which sets the slider's lower end: with a base ratio of 0.05 the
  // invitee's share runs from 5 to 10.
  const most = ratioToPercent(summary.agent_l2_base_ratio);
  async function setRatio(ratio: number) {
    // -1 is no share but the request to drop the invitee's own setting and follow the global one
    // again.
    const done = ratio === -1 ? '已恢复跟随全局关联比例' : '已保存,对该下级之后的充值即时生效';
    // A failed save leaves the editor open with the chosen value.
    if (await save(() => referralClient.setDirectRatio(id, ratio), done, '保存失败')) onClose();
  }
  return (
    <div className={styles.ratioEditor}>
      <p>
        TA 的下级充值时,这 {relationPoolPercent}% 怎么分(我最多拿 {most}%)
      </p>
      <Slider
        label={`调整 ${username} 的关联收益比例`}
        min={restOf(relationPoolPercent, most)}
        max={relationPoolPercent}
        step={0.5}
        value={kept}
        showValue={false}
        onChange={value => setKept(value || 0)}
      />
      <p>
        我拿 <b>{restOf(relationPoolPercent, kept)}%</b> · TA 拿 <b>{kept}%</b>
        <small>该比例对 TA 名下所有下级即时生效</small>
      </p>
      <div className="cx-wrap">
        <Button size="sm" disabled={isSaving} onClick={() => setRatio(kept / 100)}>
          保存
        </Button>
        <Button size="sm" variant="secondary" onClick={onClose}>
          取消
        </Button>
        {child_ratio_overridden && (
          <Button size="sm" variant="ghost" disabled={isSaving} onClick={() => setRatio(-1)}>
            恢复跟随全局
          </Button>
        )}
      </div>
    </div>
  );
}
