import { Component, type ErrorInfo, type ReactNode } from 'react';
import { platformHost } from '@/platform/platformHost';
import { describeThrown, RecoveryScreen } from './RecoveryScreen';

interface RootErrorBoundaryProps {
  /** Reports an error of the page to the maker; never heard of when it fails. */
  reportIncident?: (reason: string, error: unknown) => void;
  children: ReactNode;
}

interface RootErrorBoundaryState {
  caught?: { error: unknown };
  componentStack: string;
}

/** Replaces the whole page with a way out when drawing it fails. */
export class RootErrorBoundary extends Component<RootErrorBoundaryProps, RootErrorBoundaryState> {
  override state: RootErrorBoundaryState = { componentStack: '' };

  static getDerivedStateFromError(error: unknown): Partial<RootErrorBoundaryState> {
    return { caught: { error } };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    const componentStack = info.componentStack ?? '';
    const reports = [
      () => console.error('[RootErrorBoundary] 捕获到根级渲染错误:', error, info),
      () => {
        if (platformHost.kind !== 'desktop') return;
        const message = `${describeThrown(error)}\n--- componentStack ---${componentStack}`;
        platformHost.shell.logError({ level: 'error', source: 'RootErrorBoundary', message });
      },
      () => this.props.reportIncident?.('error-boundary', error),
    ];
    for (const report of reports) {
      try {
        report();
      } catch {
        // A report that fails must not keep back the others, nor the way out from the user.
      }
    }
    this.setState({ componentStack });
  }

  override render(): ReactNode {
    const { caught, componentStack } = this.state;
    if (!caught) return this.props.children;
    return <RecoveryScreen detail={`${describeThrown(caught.error)}\n${componentStack}`} />;
  }
}
