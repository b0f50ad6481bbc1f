import { CircleAlert } from 'lucide-react';
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { EmptyState } from '@/kit/status/EmptyState';
import { ErrorCard } from '@/kit/status/ErrorCard';

const log = createLog('chat');

interface ErrorBoundaryProps {
  /** Shown in place of the failed children. By default the error is shown, with a button to try again. */
  fallback?: ReactNode;
  onError?(error: unknown, info: ErrorInfo): void;
  children: ReactNode;
}

/** Catches errors of its children, so that the rest of the page stays. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { caught?: { error: unknown } }> {
  override state: { caught?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { caught: { error } };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    log.error('[ErrorBoundary] 捕获到错误:', error);
    log.error('[ErrorBoundary] 错误信息:', info);
    this.props.onError?.(error, info);
  }

  override render(): ReactNode {
    const { caught } = this.state;
    const { fallback, children } = this.props;
    if (!caught) return children;
    if (fallback !== undefined) return fallback;
    return (
      <ErrorCard
        title="组件加载出错"
        note={errorMessage(caught.error, '发生未知错误')}
        onRetry={() => this.setState({ caught: undefined })}
      />
    );
  }
}

/** Catches errors of the whole chat, inside its drawer. */
export function ChatErrorBoundary({ children }: { children: ReactNode }) {
  const fallback = (
    <EmptyState icon={<CircleAlert />} title="聊天组件出错" hint="请刷新页面重试，或联系管理员" />
  );
  return <ErrorBoundary fallback={fallback}>{children}</ErrorBoundary>;
}
