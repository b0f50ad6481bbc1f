/*
 * Lets an agent set the share they take from top-ups by their invitees' invitees, for all invitees
 * at once. The typed text is the only editable state; both shares, the bar and the example are
 * worked out from it at each render, so they follow the typing before anything is saved.
 */
import { useId, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { formatRatio, ratioToPercent, restOf } from '../figures';
import styles from '../referral.module.css';
import { type InviteRebateSummary, referralClient } from '../referralClient';
import { useSaving } from '../useSaving';
import { SectionCard } from '../widgets';
import { relationPoolPercent as pool } from './InviteeRatio';

/** How an agent and their invitees share what the invitees' own invitees bring. */
export function RelationPoolEditor({ summary }: { summary: InviteRebateSummary }) {
  // The agent's upper limit in percent: a base ratio of 0.05 gives 5.
  const most = ratioToPercent(summary.agent_l2_base_ratio);
  // The share now in force. Saving is disabled while `mine` equals it.
  const current = ratioToPercent(summary.agent_l2_effective_ratio);
  // Kept as text so that the field can be empty or half typed. A number above the limit is
  // replaced by the limit while typing; other input is put right on leaving the field, which
  // writes `mine` back.
  const [draft, setDraft] = useState(String(current));
  const field = useId();
  const { isSaving, save } = useSaving();
  // Always a number from 0 to `most`, whatever the text: with a limit of 5, "7" gives 5, and "-1"
  // or an empty field gives 0. This value is what gets saved, as a fraction.
  const mine = Math.min(Math.max(Number(draft) || 0, 0), most);
  // The rest of the pool, so the two always add up: 3.5 for the agent leaves 6.5.
  const theirs = restOf(pool, mine);
  return (
    <SectionCard title="关联收益分配 · 共计 10%">
      <p>
        下级充值盘子固定 {pool}%:你的下级拿直属 {formatRatio(theirs / 100)},你拿关联 {formatRatio(mine / 100)}
        。下调关联,省下部分自动加给下级直属(不是你自己拿)。
      </p>
      <div className={styles.pool} aria-hidden>
        <i style={{ width: `${(theirs / pool) * 100}%` }} />
        {mine > 0 && <i style={{ width: `${(mine / pool) * 100}%` }} />}
      </div>
      <p className={styles.ends}>
        <span data-share="theirs">下级直属 {formatRatio(theirs / 100)}</span>
        <span data-share="mine">我关联 {formatRatio(mine / 100)}</span>
        <span>合计恒 {pool}%</span>
      </p>
      <div className={`cx-row ${styles.share}`}>
        <label htmlFor={field}>我关联收益</label>
        <TextField
          id={field}
          type="number"
          min={0}
          max={most}
          step={0.5}
          value={draft}
          onChange={text => setDraft(Number(text) > most ? String(most) : text)}
          onBlur={() => setDraft(String(mine))}
        />
        %<small>可设 0 ~ {most}%</small>
        <Button
          disabled={isSaving || mine === current}
          onClick={() =>
            save(
              () => referralClient.setGlobalRatio(mine / 100),
              '分配已保存,对之后的充值即时生效',
              '保存失败',
            )
          }
        >
          保存全局分配
        </Button>
      </div>
      <p>
        <span>举例</span> 下级充值 <b>¥100</b> → 你得 <b>¥{mine.toFixed(1)}</b> 下级拿{' '}
        <b>¥{theirs.toFixed(1)}</b>
      </p>
    </SectionCard>
  );
}
