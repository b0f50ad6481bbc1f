/*
 * Opens the sphere scene and adds the controls for zooming and rebuilding it. Each view that the
 * scene reports goes three ways: to the text over the picture, to the local angle of view that the
 * zoom controls show, and to the parent, which remembers it. The buttons act on the scene and not
 * on the state, so the scene stays the source of the view.
 */
import { RefreshCw, ZoomIn, ZoomOut } from 'lucide-react';
import { useState } from 'react';
import { createLog } from '@/common/log';
import { IconButton } from '@/kit/controls/IconButton';
import { toast } from '@/kit/dialogs/toast';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { loadSphere } from './loadScenes';
import { fovRange, type SphereView, sphereHud, zoomPercent } from './records';
import { useViewerScene, type ViewerProps } from './useViewerScene';
import { ViewerShell } from './ViewerShell';
import styles from './viewer.module.css';

const log = createLog('PanoramaViewer');
/**
 * In degrees of the angle of view.
 */
const fovStep = 5;

/** The viewer's mode for a 360° picture. */
export function SphereViewer({ onView, ...props }: ViewerProps & { onView(view: SphereView): void }) {
  const { viewer, isMirrored } = props;
  // Part of the scene's key, so raising it opens the scene anew although the picture is the same.
  const [version, setVersion] = useState(0);
  // Kept as state because the percentage and the limits of the zoom buttons are drawn from it.
  const [fov, setFov] = useState(viewer.fov);
  const { scene, shell } = useViewerScene('ve720', props, {
    key: `${version} ${viewer.source}`,
    async open(element, showHud) {
      const openSphere = await loadSphere();
      const opened = await openSphere(element, {
        source: viewer.source,
        view: { yaw: viewer.yaw, pitch: viewer.pitch, fov },
        isMirrored,
        onViewChange(view) {
          showHud(sphereHud(view));
          setFov(view.fov);
          onView(view);
        },
      });
      // Version 0 is the first opening, which needs no message.
      if (version > 0) toast.success('场景已重建');
      return opened;
    },
    onFailure: error => log.error('场景创建失败:', error),
  });
  // A wider angle shows more, so a positive step zooms out: 75° reads 100%, and 100° reads 75%.
  // The state follows with the scene's next report.
  const zoomBy = (step: number) => scene?.setFov(fov + step);
  return (
    <ViewerShell
      {...shell}
      tools={
        <>
          <IconButton label="缩小" disabled={!scene || fov >= fovRange.max} onClick={() => zoomBy(fovStep)}>
            <ZoomOut />
          </IconButton>
          <output className={styles.zoom}>{zoomPercent(fov)}%</output>
          <IconButton label="放大" disabled={!scene || fov <= fovRange.min} onClick={() => zoomBy(-fovStep)}>
            <ZoomIn />
          </IconButton>
          <Tooltip content="画面不对时重新打开场景">
            <IconButton
              label="重建场景"
              disabled={!scene && !shell.error}
              onClick={() => setVersion(version + 1)}
            >
              <RefreshCw />
            </IconButton>
          </Tooltip>
        </>
      }
    />
  );
}
