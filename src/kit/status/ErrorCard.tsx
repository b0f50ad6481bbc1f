import { Check, CircleAlert } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { Button } from '../controls/Button';
import type { WayOut } from '../neighbours';
import { useFlash } from '../useFlash';
import './errorCard.css';

export interface ErrorCardProps {
  title: ReactNode;
  /** Shown on request, under "详情". */
  detail?: ReactNode;
  note?: ReactNode;
  onClose?: () => void;
  wayOut?: WayOut;
  onRetry?: () => void;
  retryBusy?: boolean;
  onReconnect?: () => void;
  onDismiss?: () => void;
  onSolution?: () => void;
  /** Only offered when there is no `onSolution`. */
  onHelp?: () => void;
  onFeedback?: () => void;
  feedbackDone?: boolean;
  /** After feedback, the button leads to the service's contact. */
  feedbackReviewable?: boolean;
  onContactService?: () => void;
  /** Answers whether the text has got to the clipboard. */
  onCopyError?: () => Promise<boolean>;
  copyLabel?: string;
  className?: string;
}

/** What failed, why, and every way on that the caller offers. */
export function ErrorCard({ title, detail, note, onClose, className, ...actions }: ErrorCardProps) {
  const badge = <CircleAlert size={18} aria-hidden />;
  const hasActions = Object.values(actions).some(
    action => typeof action === 'function' || typeof action === 'object',
  );
  return (
    <div role="alert" className={`cx-errcard ${className ?? ''}`}>
      {!onClose && <span className="cx-errcard-badge">{badge}</span>}
      <div className="cx-errcard-body">
        <div className="cx-errcard-title">{title}</div>
        {note && <div className="cx-errcard-note">{note}</div>}
        {detail && (
          <details className="cx-errcard-detail">
            <summary>详情</summary>
            <div>{detail}</div>
          </details>
        )}
        {hasActions && <ErrorActions {...actions} />}
      </div>
      {onClose && (
        <button type="button" className="cx-errcard-badge" aria-label="关闭" title="关闭" onClick={onClose}>
          {badge}
        </button>
      )}
    </div>
  );
}

type ErrorActionsProps = Omit<ErrorCardProps, 'title' | 'detail' | 'note' | 'onClose' | 'className'>;

function ErrorActions({
  wayOut,
  onRetry,
  retryBusy = false,
  onReconnect,
  onDismiss,
  onSolution,
  onHelp,
  onFeedback,
  feedbackDone = false,
  feedbackReviewable = false,
  onContactService,
  onCopyError,
  copyLabel = '复制错误',
}: ErrorActionsProps) {
  const firstWayOut = wayOut?.go ?? onRetry ?? onReconnect;
  const action = (label: string, onClick: (() => void) | undefined, more = {}) =>
    onClick && (
      <Button variant={onClick === firstWayOut ? 'primary' : 'ghost'} size="sm" onClick={onClick} {...more}>
        {label}
      </Button>
    );
  const canReview = feedbackDone && feedbackReviewable;
  const feedbackLabel = canReview ? '已反馈·看二维码' : feedbackDone ? '已反馈' : '一键反馈';
  return (
    <div className="cx-errcard-actions">
      {wayOut && action(wayOut.label, wayOut.go)}
      {action('重试', onRetry, { disabled: retryBusy, 'aria-busy': retryBusy, 'data-leads-on': true })}
      {action('重新连接', onReconnect, { 'data-leads-on': true })}
      {action('移除', onDismiss)}
      {action('查看解决方案', onSolution)}
      {action('常用问题解决方案', onSolution ? undefined : onHelp)}
      {action(feedbackLabel, onFeedback, {
        disabled: feedbackDone && !feedbackReviewable,
        title: canReview ? '点击查看客服二维码' : undefined,
      })}
      {action('联系客服教学', onContactService)}
      {onCopyError && <CopyButton label={copyLabel} onCopy={onCopyError} />}
    </div>
  );
}

function CopyButton({ label, onCopy }: { label: string; onCopy: () => Promise<boolean> }) {
  const [isCopied, flash] = useFlash(1200);
  const width = useRef(0);
  return (
    <Button
      variant="ghost"
      size="sm"
      iconLeft={isCopied && <Check />}
      // The row must not jump while the shorter text shows.
      style={{ minWidth: isCopied ? width.current : undefined }}
      onClick={async event => {
        if (isCopied) return;
        width.current = event.currentTarget.offsetWidth;
        if (await onCopy()) flash();
      }}
    >
      {isCopied ? '已复制' : label}
    </Button>
  );
}
