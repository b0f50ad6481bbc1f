/*
 * Lays out the scene, its messages, an optional side panel and the bar of controls. It has no
 * state or logic of its own: useViewerScene supplies the state, the handlers and the refs for the
 * stage and the text over it, and each mode passes them on and adds its own parts. The text over
 * the scene is filled through its ref, so a turn of the view needn't draw this layout again.
 */
import { Camera, CaretsToAxisDashedVertical, Grid2x2, LocateFixed } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { keysOf } from '@/common/keysOf';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { Spinner } from '@/kit/status/Loading';
import { captureFrames, frameShapes } from './records';
import type { useViewerScene } from './useViewerScene';
import styles from './viewer.module.css';

/**
 * Derived from the hook, so that what the hook returns and what the layout expects can't drift
 * apart.
 */
type Shell = ReturnType<typeof useViewerScene>['shell'];

/**
 * The overlay waits until the scene is ready. The tools and the side panel are drawn from the
 * start, so they must cope with a scene that isn't there yet.
 */
interface ViewerShellProps extends Shell {
  /** Content over the scene. */
  overlay?: ReactNode;
  /** Additional controls, before those that both modes have. */
  tools?: ReactNode;
  /** A panel beside the scene. */
  aside?: ReactNode;
}

/** The layout that both modes of the viewer share. */
export function ViewerShell(props: ViewerShellProps) {
  // `busy` is the text of a running job. Without one, the spinner shows the opening message until
  // the scene is ready or has failed. A running job also disables both capture buttons, so a
  // second capture can't begin from them meanwhile, while resetting and mirroring only need a
  // ready scene.
  const { error, isReady, busy, frame, canCapture, isMirrored } = props;
  // Undefined for "none", and then no frame is drawn. Otherwise it is width divided by height, so
  // "9:16" gives 0.5625, which the style sheet receives as `--shape`.
  const shape = frameShapes[frame];
  return (
    <div className={styles.viewer}>
      <div className={styles.scene}>
        <div ref={props.stage} className={styles.stage} />
        {isReady && props.overlay}
        {isReady && shape && <div className={styles.frame} style={{ '--shape': shape } as CSSProperties} />}
        <output ref={props.hud} className={styles.hud} />
        {(busy || (!isReady && !error)) && (
          <div className={styles.busy} role="status">
            <Spinner size={20} />
            {busy ?? '正在打开全景…'}
          </div>
        )}
        {error && (
          <p role="alert" className={styles.busy}>
            {error}
          </p>
        )}
      </div>
      {props.aside}
      <div className={styles.bar}>
        {props.tools}
        <Tooltip content="回到初始视角">
          <IconButton label="重置视角" disabled={!isReady} onClick={props.onReset}>
            <LocateFixed />
          </IconButton>
        </Tooltip>
        <Tooltip content="左右镜像">
          <IconButton label="镜像" active={isMirrored} disabled={!isReady} onClick={props.onMirror}>
            <CaretsToAxisDashedVertical />
          </IconButton>
        </Tooltip>
        {canCapture && (
          <div className={styles.capture}>
            <SegmentedControl
              size="sm"
              aria-label="截图比例"
              value={frame}
              options={keysOf(captureFrames).map(value => ({ value, label: captureFrames[value] }))}
              onChange={props.onFrame}
            />
            <Button
              size="sm"
              variant="secondary"
              iconLeft={<Grid2x2 />}
              disabled={!isReady || Boolean(busy)}
              title="从当前方向起，每 90° 一张"
              onClick={props.onCaptureFour}
            >
              四视角截图
            </Button>
            <Button
              size="sm"
              iconLeft={<Camera />}
              disabled={!isReady || Boolean(busy)}
              onClick={props.onCapture}
            >
              截取当前视角
            </Button>
          </div>
        )}
      </div>
    </div>
  );
}
