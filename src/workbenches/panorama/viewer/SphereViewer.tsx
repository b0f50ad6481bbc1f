import { RefreshCw, ZoomIn, ZoomOut } from 'lucide-react';
import { useRef, useState } from 'react';
import { createLog } from '@/common/log';
import { IconButton } from '@/kit/controls/IconButton';
import { toast } from '@/kit/dialogs/toast';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { loadSphere } from './loadScenes';
import { fovRange, type PanoramaViewerState, type SphereView, sphereHud, zoomPercent } from './records';
import { useCaptures } from './useCaptures';
import { useScene } from './useScene';
import { ViewerShell } from './ViewerShell';
import styles from './viewer.module.css';

const log = createLog('PanoramaViewer');
const fovStep = 5;

interface SphereViewerProps {
  viewer: PanoramaViewerState;
  isMirrored: boolean;
  canCapture: boolean;
  onMirror(isMirrored: boolean): void;
  onView(view: SphereView): void;
}

/** Looks around in a 360° picture. */
export function SphereViewer({ viewer, isMirrored, canCapture, onMirror, onView }: SphereViewerProps) {
  const stage = useRef<HTMLDivElement>(null);
  const hud = useRef<HTMLOutputElement>(null);
  const [version, setVersion] = useState(0);
  const [fov, setFov] = useState(viewer.fov);
  const key = `${version} ${viewer.source}`;
  const { controller, error } = useScene(
    stage,
    key,
    async element => {
      const openSphere = await loadSphere();
      const opened = await openSphere(element, {
        source: viewer.source,
        view: { yaw: viewer.yaw, pitch: viewer.pitch, fov },
        isMirrored,
        onViewChange(view) {
          if (hud.current) hud.current.textContent = sphereHud(view);
          setFov(view.fov);
          onView(view);
        },
      });
      if (version > 0) toast.success('场景已重建（sceneVersion + 1）');
      return opened;
    },
    { log, message: '场景创建失败:' },
  );
  const captures = useCaptures(viewer.nodeId, 've720', controller);
  const zoomBy = (step: number) => controller?.setFov(fov + step);
  return (
    <ViewerShell
      {...{ stage, hud, error, isMirrored, canCapture }}
      isReady={Boolean(controller)}
      busy={captures.busy}
      frame={captures.frame}
      onFrame={captures.setFrame}
      onCapture={() => void captures.takeCurrent()}
      onCaptureFour={() => void captures.takeFour()}
      onReset={() => controller?.resetView()}
      onMirror={() => {
        controller?.setMirrored(!isMirrored);
        onMirror(!isMirrored);
      }}
      tools={
        <>
          <IconButton
            label="缩小"
            disabled={!controller || fov >= fovRange.max}
            onClick={() => zoomBy(fovStep)}
          >
            <ZoomOut />
          </IconButton>
          <output className={styles.zoom}>{zoomPercent(fov)}%</output>
          <IconButton
            label="放大"
            disabled={!controller || fov <= fovRange.min}
            onClick={() => zoomBy(-fovStep)}
          >
            <ZoomIn />
          </IconButton>
          <Tooltip content="画面不对时重新打开场景">
            <IconButton
              label="重建场景"
              disabled={!controller && !error}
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
