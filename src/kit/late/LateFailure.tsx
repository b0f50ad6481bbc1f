import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { Button } from '../controls/Button';
import { Modal } from '../overlays/Modal';
import type { LateFailureProps } from './latePart';
import { retryLater } from './retryLater';
import './late.css';

const failureText = (isBroken?: boolean) =>
  isBroken ? '这部分内容无法显示，请重试。' : '加载失败，请检查网络后重试。';

/** Tries again by itself once the network is back, so that nobody needs to press the button. */
function useRetryOnline(onRetry: () => void): void {
  const retry = useEffectEvent(onRetry);
  useEffect(() => {
    const listener = () => retry();
    window.addEventListener('online', listener);
    return () => window.removeEventListener('online', listener);
  }, []);
}

/** Stands where the part would have stood, as large as there is room. */
export function LateFailure({
  onRetry,
  isRetrying,
  isBroken,
  children,
}: Omit<LateFailureProps<object>, 'given'> & {
  /** Other ways out. */
  children?: ReactNode;
}) {
  useRetryOnline(onRetry);
  return (
    <div role="alert" className="cx-late nodrag">
      <span>{failureText(isBroken)}</span>
      <Button size="sm" variant="secondary" loading={isRetrying} onClick={onRetry}>
        重试
      </Button>
      {children}
    </div>
  );
}

/** For a dialog, which has no place in the page until it opens. */
export function LateDialogFailure({
  onRetry,
  isRetrying,
  isBroken,
  given,
}: LateFailureProps<{ open?: boolean; onClose?(): void }>) {
  useRetryOnline(onRetry);
  return (
    <Modal
      open={given.open ?? true}
      onClose={() => given.onClose?.()}
      title="无法打开"
      width={360}
      footer={
        <Button loading={isRetrying} onClick={onRetry}>
          重试
        </Button>
      }
    >
      {failureText(isBroken)}
    </Modal>
  );
}

/** For what comes up unasked, or only decorates: the page does without, and keeps trying. */
export function LateNothing({ onRetry, isRetrying, isBroken }: Omit<LateFailureProps<object>, 'given'>) {
  const retry = useEffectEvent(onRetry);
  const isWaiting = !isRetrying && !isBroken;
  useEffect(() => (isWaiting ? retryLater(() => retry()) : undefined), [isWaiting]);
  return null;
}
