/*
 * Lists the user's secret codes, lets them mark takedown notices as read, and offers a box to
 * apply for another code. A notice counts as read here as soon as the button is pressed; the
 * request follows, and the local mark is withdrawn if it fails. The list and the apply box share
 * no state: the box reports the end of an application through referralChanges and not by calling
 * the list's reload.
 */
import { RefreshCw } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { type SecretCode, secretCodeApi } from '@/account/wallet/codes/secretCodeApi';
import { useSecretCodeUnread } from '@/account/wallet/codes/secretCodeState';
import { unixSeconds } from '@/account/wallet/dates';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { EmptyState } from '@/kit/status/EmptyState';
import { referralChanges } from '../../changes';
import styles from '../referral.module.css';
import { useReferralData } from '../useReferralData';
import { LinkButton, LoadFailure, SectionCard, StatusTag } from '../widgets';
import { checkSecretCodeInput, secretCodeStatusText } from './secretCodeRules';

/**
 * Stands outside the component so that useReferralData gets the same function at every render. It
 * asks for the first page of fifty, and an answer without items becomes an empty list.
 */
const loadCodes = async () => (await secretCodeApi.listMine({ p: 1, page_size: 50 })).items ?? [];

/** Words that the user has reserved. Whoever searches for one is invited by them. */
export function SecretCodes() {
  const { data, loading, error, reload } = useReferralData(loadCodes);
  const { refetch: refetchUnread } = useSecretCodeUnread();
  /** Marked here, while the site hears of it. */
  const [marked, setMarked] = useState<readonly SecretCode['id'][]>([]);
  const codes = data ?? [];
  // Three things must hold: the code is no longer active, the site still has its notice as unread,
  // and it was not marked here. The flag is compared with 0 itself, so a code that lacks it
  // doesn't count as unread.
  const isUnread = ({ id, status, takedown_notified }: SecretCode) =>
    status !== 'active' && takedown_notified === 0 && !marked.includes(id);
  const unread = codes.filter(isUnread);

  // Serves both the single notice and the button for all of them; the caller picks the request by
  // `send`, and `codes` here means just the codes to mark, not the whole list. The marks are set
  // before the request so that the buttons vanish without waiting for it.
  async function markRead(codes: SecretCode[], send: () => Promise<unknown>, done: string, failure: string) {
    const ids = codes.map(({ id }) => id);
    setMarked(last => [...last, ...ids]);
    try {
      await send();
      toast.success(done);
    } catch {
      // Takes back only the ids of this call, and from the latest state, so marks set for other
      // codes in the meantime stay.
      setMarked(last => last.filter(id => !ids.includes(id)));
      toast.error(failure);
    }
    // Runs after success and failure alike. Nothing waits for it.
    void refetchUnread();
  }

  const title = `我的暗号(${codes.length})`;
  return (
    <>
      <ApplyBox />
      <SectionCard
        title={title}
        aside={unread.length > 0 ? `· ${unread.length} 条下架通知未读` : undefined}
        actions={
          <>
            {unread.length > 0 && (
              <Button
                size="sm"
                variant="ghost"
                onClick={() =>
                  markRead(unread, secretCodeApi.dismissAll, '已全部标记已读', '全部标记已读失败')
                }
              >
                全部标记已读
              </Button>
            )}
            <Button
              size="sm"
              variant="ghost"
              title="刷新暗号列表"
              iconLeft={<RefreshCw />}
              loading={loading}
              onClick={reload}
            >
              刷新
            </Button>
          </>
        }
      >
        <LoadFailure error={error && `加载失败:${error}`} onRetry={reload} />
        {codes.length === 0 && !error && (
          <EmptyState size="sm" title={loading ? '加载中…' : '还没有暗号 · 申请一个分享给别人吧'} />
        )}
        {codes.map(code => (
          <div key={code.id} className={styles.code} data-unread={isUnread(code)}>
            <b>{code.code}</b>
            <StatusTag
              tone={code.status === 'active' ? 'ok' : isUnread(code) ? 'danger' : 'muted'}
              label={secretCodeStatusText(code, unixSeconds(Date.now()))}
            />
            {isUnread(code) && (
              <LinkButton
                onClick={() =>
                  markRead([code], () => secretCodeApi.dismiss(code.id), '已标记已读', '标记已读失败')
                }
              >
                标记已读
              </LinkButton>
            )}
          </div>
        ))}
      </SectionCard>
    </>
  );
}

function ApplyBox() {
  const [text, setText] = useState('');
  const [problem, setProblem] = useState('');
  const [isApplying, setApplying] = useState(false);

  async function apply(event: FormEvent) {
    event.preventDefault();
    if (isApplying) return;
    const checked = checkSecretCodeInput(text);
    // Also clears the message of an earlier attempt once the input passes.
    setProblem(checked.ok ? '' : checked.message);
    if (!checked.ok) return;
    setApplying(true);
    try {
      const { result, message } = await secretCodeApi.apply(checked.trimmed);
      // A refusal returns early and so keeps the text for the user to correct, though the
      // `finally` block still runs. Owning the code already is no error, and it empties the field
      // as success does.
      if (result === 'ok') toast.success(message || '申请成功');
      else if (result === 'already_own') toast.info(message || '你已拥有此暗号');
      else return toast.error(message || '申请失败');
      setText('');
    } catch (error) {
      toast.failure('申请失败', error);
    } finally {
      setApplying(false);
      // Sent also after a failure: the site may have reserved the code, and only its answer got lost.
      referralChanges.call();
    }
  }
  return (
    <form className={styles.apply} onSubmit={apply}>
      <div>
        <TextField
          name="secret-code"
          aria-label="想要的暗号"
          maxLength={10}
          placeholder="输入想要的暗号,例:夜跑社团队"
          disabled={isApplying}
          error={problem}
          value={text}
          onChange={next => {
            // The message belonged to the former text, so it goes with the first change; the new
            // text is checked at the next submit.
            setText(next);
            setProblem('');
          }}
        />
      </div>
      <Button type="submit" loading={isApplying}>
        {isApplying ? '申请中…' : '申请'}
      </Button>
    </form>
  );
}
