import { Component, type ReactNode, Suspense } from 'react';
import { createLog } from '@/common/log';

const log = createLog('canvas');

interface PluggedPartProps {
  children: ReactNode;
  /** Shown in place of a part that failed. */
  failed?: ReactNode;
}

/** Holds a part that loads on demand. One that fails takes neither its node nor the canvas with it. */
export class PluggedPart extends Component<PluggedPartProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    log.error('a part of a node failed:', error);
  }

  override render() {
    return this.state.hasFailed ? this.props.failed : <Suspense>{this.props.children}</Suspense>;
  }
}
