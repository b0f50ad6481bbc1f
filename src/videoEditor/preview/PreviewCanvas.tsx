import { useLayoutEffect, useRef } from 'react';
import { usePointerMenu } from '@/kit/overlays/PointerMenu';
import { useElementSize } from '@/kit/useElementSize';
import type { ProjectSettings } from '../model/project';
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
  const [measure, size] = useElementSize();
  useLayoutEffect(() => measure(viewportRef.current), [measure]);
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
