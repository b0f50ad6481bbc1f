import { CircleAlert } from 'lucide-react';
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { CLOSE_FLUSH_BUDGET_MS } from '@/common/cutBridge/frames';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import type { WorkbenchBridge } from '../bridge/bridgeClient';
import { flushWithBudget } from '../bridge/closing';
import { reportToHost, stackOf } from '../bridge/errorReports';
import { EditorCore } from '../core/EditorCore';
import { PageMessage } from './PageMessage';
import { flushProject } from './storedProject';

async function reload() {
  await flushWithBudget(() => flushProject(EditorCore.getInstance()), CLOSE_FLUSH_BUDGET_MS);
  location.reload();
}

export class EditorErrorBoundary extends Component<{ bridge?: WorkbenchBridge; children: ReactNode }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    const stack = [stackOf(error), componentStack].filter(Boolean).join('\n--- component stack ---');
    reportToHost(this.props.bridge, {
      source: 'lumaro/ErrorBoundary',
      message: errorMessage(error),
      stack: stack || undefined,
    });
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <PageMessage>
        <EmptyState
          icon={<CircleAlert />}
          title="编辑器出现异常，请关闭工作台后重新打开。"
          hint="已保存的剪辑内容不会丢失。"
          actions={<Button onClick={reload}>重新加载</Button>}
        />
      </PageMessage>
    );
  }
}
