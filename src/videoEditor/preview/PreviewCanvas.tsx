import { useRef } from 'react';
import { usePointerMenu } from '@/kit/overlays/PointerMenu';
import type { ProjectSettings } from '../model/project';
import { useElementSize } from '../ui/useElementSize';
import type { Fullscreen } from '../ui/useFullscreen';
import { PreviewEditLayer } from './edit/PreviewEditLayer';
import { PreviewPicture } from './frame/PreviewPicture';
import { MediaAssetPreviewOverlay } from './MediaAssetPreviewOverlay';
import { PreviewOverlayLayer } from './overlays/PreviewOverlayLayer';
import type { PreviewOverlays } from './overlays/records';
import { PreviewContextMenu } from './PreviewContextMenu';
import styles from './preview.module.css';
import { PreviewToolbar } from './toolbar/PreviewToolbar';
import { PreviewViewportContext, usePreviewViewportGeometry } from './viewport/usePreviewViewport';
import { useViewportWheel } from './viewport/useViewportWheel';

interface PreviewCanvasProps {
  settings: ProjectSettings;
  fullscreen: Fullscreen;
  overlays: PreviewOverlays;
}

export function PreviewCanvas({ settings, fullscreen, overlays }: PreviewCanvasProps) {
  const viewportRef = useRef<HTMLDivElement>(null);
  const size = useElementSize(viewportRef);
  const viewport = usePreviewViewportGeometry({
    canvasWidth: settings.canvasSize.width,
    canvasHeight: settings.canvasSize.height,
    viewportWidth: size.width,
    viewportHeight: size.height,
    viewportRef,
  });
  const menu = usePointerMenu();
  useViewportWheel(viewportRef, viewport);

  return (
    <PreviewViewportContext value={viewport}>
      <div ref={viewportRef} role="none" className={styles.viewport} onContextMenu={menu.open}>
        <PreviewPicture settings={settings} />
        <PreviewOverlayLayer instances={overlays.overlayInstances} plane="under-interaction" />
        <PreviewEditLayer />
        <PreviewOverlayLayer instances={overlays.overlayInstances} plane="over-interaction" />
        <MediaAssetPreviewOverlay />
      </div>
      <PreviewContextMenu at={menu.at} onClose={menu.onClose} fullscreen={fullscreen} overlays={overlays} />
      <PreviewToolbar fps={settings.fps} fullscreen={fullscreen} />
    </PreviewViewportContext>
  );
}
