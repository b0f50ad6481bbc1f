/*
 * Offers quarter turns and mirroring for the picture being edited, with the current angle between
 * the two turn buttons. Each press goes through api.change as a function of the current turn, and
 * the bar then redraws from the api's values. The bar's lift grows with the viewport zoom.
 */
import { useViewportStore } from '@xyflow/react';
import { CaretsToAxisDashedHorizontal, CaretsToAxisDashedVertical, RotateCcw, RotateCw } from 'lucide-react';
import type { NodeView } from '../../registry/records';
import { BarSeparator, NodeToolbarButton } from '../../toolbar/barPieces';
import { EditorBar } from '../EditorBar';
import type { ImageEditApi } from '../editApi';
import { containScale } from '../stage';
import styles from './rotation.module.css';
import { mirrored, normalizeAngle } from './turning';

/** How far above its node the picture can reach, at any angle: the bar stays put there while the user turns. */
function reachAbove({ size }: NodeView, { sourceSize }: ImageEditApi): number {
  // Half the diagonal is the farthest a corner gets from the middle. A picture shown at 300×400
  // has a diagonal of 500, so in a node 400 high it can reach 50 above the top.
  const diagonal = sourceSize
    ? Math.hypot(sourceSize.width, sourceSize.height) * containScale(size, sourceSize)
    : 0;
  // Negative while the source size is unknown; the caller clamps the lift to 0.
  return (diagonal - size.height) / 2;
}

export function RotateBar({ api, node }: { api: ImageEditApi; node: NodeView }) {
  const zoom = useViewportStore(({ transform }) => transform[2]);
  // A right turn from 180 gives 270, which is normalized to -90.
  const turnBy = (degrees: number) => () =>
    api.change(({ angle }) => ({ angle: normalizeAngle(angle + degrees) }));
  const isUnchanged = api.angle === 0 && !api.flipH && !api.flipV && !api.contentRect;
  return (
    <EditorBar
      api={api}
      title="旋转与镜像"
      nothingToSave={isUnchanged && '图片未变'}
      lift={Math.max(0, reachAbove(node, api) * zoom - 24)}
    >
      <NodeToolbarButton icon={RotateCcw} name="向左旋转 90°" onClick={turnBy(-90)} />
      <output className={styles.angle} aria-label="角度">
        {api.angle}°
      </output>
      <NodeToolbarButton icon={RotateCw} name="向右旋转 90°" onClick={turnBy(90)} />
      <BarSeparator />
      <NodeToolbarButton
        icon={CaretsToAxisDashedVertical}
        name="水平镜像"
        active={api.flipH}
        onClick={() => api.change(turn => mirrored(turn, 'flipH'))}
      />
      <NodeToolbarButton
        icon={CaretsToAxisDashedHorizontal}
        name="垂直镜像"
        active={api.flipV}
        onClick={() => api.change(turn => mirrored(turn, 'flipV'))}
      />
    </EditorBar>
  );
}
