/*
 * Takes a code in a single field, submits it on Enter or a click, and shows what came of it. The
 * answer is either a line of text under the field or a list of rewards in a dialog, and both live
 * in one result state, so a new answer replaces the old one whole. Typing or closing the dialog
 * clears that state.
 */
import { Search } from 'lucide-react';
import { type KeyboardEvent, Suspense, useEffect, useRef, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { LateDialogFailure } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { Spinner } from '@/kit/status/Loading';
import { zLayers } from '@/kit/zLayers';
import styles from './codes.module.css';
import { type ResultLine, submitPromoCode } from './promoCodes';
import type { Reward } from './secretCodeApi';

/**
 * Loaded on first use; the Suspense below shows nothing in the meantime.
 */
const RewardsModal = latePart(async () => (await import('./RewardsModal')).RewardsModal, LateDialogFailure);

/**
 * How long a success line stays, in milliseconds.
 */
const lineMs = 2500;

/** One field for secret codes and redeem codes. */
export function PromoCodeBox({ secretCodeEnabled }: { secretCodeEnabled: boolean }) {
  const [input, setInput] = useState('');
  const [busy, setBusy] = useState(false);
  const [{ line, rewards }, setResult] = useState<{ line?: ResultLine; rewards?: Reward[] }>({});
  // Guards against a second submit before busy has rendered. Enter needs it as well, because a
  // read-only field still receives key presses.
  const isSending = useRef(false);
  useEffect(() => {
    // Refusals and doubts may be about money: they stay until the next code.
    if (line?.tone !== 'success') return;
    const timer = setTimeout(() => setResult({}), lineMs);
    // A new result or an unmount cancels the timer, so an old success can't wipe a newer line.
    return () => clearTimeout(timer);
  }, [line]);

  async function submit() {
    if (isSending.current) return;
    isSending.current = true;
    setBusy(true);
    // Failed requests come back as an error line instead of a rejection, so the resets below are
    // reached after a failure too.
    setResult(await submitPromoCode(input, secretCodeEnabled));
    setBusy(false);
    isSending.current = false;
  }
  function submitOnEnter(event: KeyboardEvent) {
    // Enter can also confirm a word in an input method, which matters for Chinese codes; that key
    // press must not submit.
    if (event.key !== 'Enter' || isComposingKey(event)) return;
    event.preventDefault();
    void submit();
  }
  const placeholder = secretCodeEnabled ? '搜索暗号领取奖励' : '输入兑换码';
  return (
    <>
      <div className={styles.box} title="输入暗号或兑换码，会自动识别">
        <TextField
          value={input}
          onChange={text => {
            setInput(text);
            // An edited code no longer matches the line on show, including a refusal that would
            // otherwise stay.
            setResult({});
          }}
          onKeyDown={submitOnEnter}
          placeholder={placeholder}
          aria-label={placeholder}
          // A disabled field would lose the focus, and a typing slip could not be mended at once.
          readOnly={busy}
          suffix={
            <IconButton label="搜索" title="搜索" size="sm" disabled={busy} onClick={submit}>
              {busy ? <Spinner size={13} /> : <Search size={13} />}
            </IconButton>
          }
        />
        {line?.text && (
          <p role="status" className={styles.line} data-tone={line.tone} style={{ zIndex: zLayers.POPOVER }}>
            {line.text}
          </p>
        )}
      </div>
      <Suspense>{rewards && <RewardsModal rewards={rewards} onClose={() => setResult({})} />}</Suspense>
    </>
  );
}
