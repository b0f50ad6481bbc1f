import { useRef } from 'react';
import { useEditor } from '../core/hooks/useEditor';
import { usePreviewOverlays } from './overlays/usePreviewOverlays';
import { PreviewCanvas } from './PreviewCanvas';
import styles from './preview.module.css';
import { useFullscreen } from './useFullscreen';

export function PreviewPanel() {
  const containerRef = useRef<HTMLDivElement>(null);
  const fullscreen = useFullscreen({ containerRef });
  const overlays = usePreviewOverlays();
  const settings = useEditor(({ project }) => project.getActiveOrNull()?.settings);
  return (
    <div ref={containerRef} className={styles.panel}>
      {settings && <PreviewCanvas settings={settings} fullscreen={fullscreen} overlays={overlays} />}
    </div>
  );
}
