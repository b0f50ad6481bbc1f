import { useRef } from 'react';
import { useEditor } from '../core/hooks/useEditor';
import { useFullscreen } from '../ui/useFullscreen';
import { usePreviewOverlays } from './overlays/usePreviewOverlays';
import { PreviewCanvas } from './PreviewCanvas';
import styles from './preview.module.css';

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
