import { Component, type ReactNode } from 'react';

interface PartBoundaryProps {
  /** Stands in the place of a part that can't be drawn. */
  failed?: ReactNode | ((retry: () => void) => ReactNode);
  children: ReactNode;
}

/** A part that can't be drawn, as for an unexpected value, takes nothing around it along. */
export class PartBoundary extends Component<PartBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    const { failed, children } = this.props;
    if (!this.state.hasFailed) return children;
    return typeof failed === 'function' ? failed(() => this.setState({ hasFailed: false })) : failed;
  }
}
