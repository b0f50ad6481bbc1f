import type { SnapLine } from '../../geometry/snapping';
import { usePreviewViewport } from '../viewport/usePreviewViewport';
import styles from './edit.module.css';

export function SnapGuides({ lines }: { lines: readonly SnapLine[] }) {
  const { positionToOverlay } = usePreviewViewport();
  return lines.map(({ type, position }) => {
    const { x, y } = positionToOverlay({ x: position, y: position });
    return (
      <div
        key={`${type} ${position}`}
        className={styles.guide}
        data-guide={type}
        style={type === 'vertical' ? { left: x } : { top: y }}
      />
    );
  });
}
