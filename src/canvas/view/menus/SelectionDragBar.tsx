import { Clapperboard } from 'lucide-react';
import { withName } from '@/canvas/model/placement/findFreePlacement';
import { together } from '@/common/together';
import { isHeard, sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { clearRoom, coverPlaces, coversCanvas, wholeCanvas } from '@/kit/covers/covers';
import { zLayers } from '@/kit/zLayers';
import { commandNeighbours } from '../commands/neighbours';
import { useSelectedToolbarNodes } from '../flow/selecting/selectionSummary';
import { canvasViewport } from '../flow/viewport/canvasViewport';
import { followSelection, onPane, placeAtTop } from '../groups/selection/followSelection';
import { focusEditorStore } from '../modes/focusEditor';
import { referencePickStore } from '../modes/referencePick';
import { viewNeighbours } from '../neighbours';
import { FoldByButton } from './FoldByButton';
import styles from './menus.module.css';

const besideSelection = followSelection((bounds, size) => {
  const { left, right } = wholeCanvas();
  const drawers = coverPlaces('drawer');
  const middle = (Math.min(right, ...drawers.map(drawer => drawer.left)) - left) / 2;
  return placeAtTop(onPane(withName(bounds)), size, middle, canvasViewport.onPane(clearRoom('card')));
});

function takeBar(bar: HTMLElement | null) {
  return together(besideSelection(bar), coversCanvas('rail')(bar));
}

/** The small bar at the top of the canvas while one node is selected. */
export function SelectionDragBar() {
  const [node, another] = useSelectedToolbarNodes();
  const isPicking = referencePickStore(state => state.active);
  const isCropping = focusEditorStore(state => state.active);
  if (!node || another || node.type === 'group' || isPicking || isCropping) return null;

  const { id, videoUrl, canFold } = node;
  const foldBy = canFold ? commandNeighbours.foldBy : undefined;
  const canEdit = videoUrl && isHeard('orvex_open_frame_extractor');
  return (
    <div
      ref={takeBar}
      role="toolbar"
      aria-label="选中的节点"
      className={canEdit || foldBy ? styles.bar : `${styles.bar} ${styles.quiet}`}
      style={{ zIndex: zLayers.CHROME }}
    >
      <span>
        已选择 <b>1</b> 个节点
      </span>
      {canEdit && (
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<Clapperboard />}
          title="打开视频编辑工具"
          onClick={() =>
            sendWindowEvent('orvex_open_frame_extractor', {
              nodeId: viewNeighbours.resolveDeckFaceNode(id),
              videoUrl,
            })
          }
        >
          编辑
        </Button>
      )}
      {foldBy && <FoldByButton onFoldBy={foldBy} />}
    </div>
  );
}
