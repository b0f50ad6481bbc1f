import { useViewportStore } from '@xyflow/react';
import { type CSSProperties, useEffect, useMemo, useState } from 'react';
import type { Point, Size } from '@/canvas/model/records';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { FloatingBox } from '@/canvas/nodes/shell/FloatingBox';
import { floatingGaps } from '@/canvas/view/flow/viewport/aroundNode';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { useElementSize } from '@/kit/useElementSize';
import { zLayers } from '@/kit/zLayers';
import type { Layer, LayerBox, LayerStack } from '../../stack/records';
import { useIsRepainting } from '../../stack/repainting';
import { findLayer, readLayerStack } from '../../stack/stack';
import { boxStyle } from '../canvas/boxes';
import canvasStyles from '../canvas/layerCanvas.module.css';
import { type LayerHolder, layersOfNode } from '../holder';
import { splitBox } from '../requests';
import { SplitPrice } from '../SplitPrice';
import { layerSelectionStore, openLayerTool, setPendingBox } from '../selection';
import { ClearBox } from './ClearBox';
import { LayerHistoryPanel } from './LayerHistoryPanel';
import { LayerPromptBar } from './LayerPromptBar';
import { LayerRecolorBar } from './LayerRecolorBar';
import { LayerToolbar } from './LayerToolbar';
import styles from './layerTools.module.css';
import { placeTools } from './placeTools';

/** The CSS shift that brings a box from below the node to a point given from the node's upper left corner. */
const shiftFrom = (node: Size, box: Size, { x, y }: Point): string =>
  `${x + box.width / 2 - node.width / 2}px ${y - node.height - floatingGaps.below}px`;

/** The tools over a layers node while one of its layers is selected, or a box is drawn. */
export function LayerEditOverlay({ node }: { node: NodeView }) {
  const stack = readLayerStack(node.data);
  const { layerId, boxSelect, pendingBox } = layerSelectionStore();
  const holder = useMemo(() => layersOfNode(node.id), [node.id]);
  const layer = stack && layerId ? findLayer(stack, layerId) : undefined;
  if (!stack || stack.status === 'splitting') return null;
  if (boxSelect) return <BoxSelection nodeId={node.id} stack={stack} box={pendingBox} />;
  return layer?.visible ? <LayerTools key={layer.id} node={node} holder={holder} layer={layer} /> : null;
}

function LayerTools({ node, holder, layer }: { node: NodeView; holder: LayerHolder; layer: Layer }) {
  const { tool, isMoving } = layerSelectionStore();
  const zoom = useViewportStore(({ transform }) => transform[2]);
  const [barRef, bar] = useElementSize();
  const [panelRef, panel] = useElementSize();
  const isBusy = useIsRepainting(node.id, layer.id);
  useEffect(() => {
    if (isBusy) openLayerTool();
  }, [isBusy]);
  if (isMoving || isBusy) return null;

  const size = { width: node.size.width * zoom, height: node.size.height * zoom };
  const places = placeTools(layer, size, bar, panel);
  const zIndex = zLayers.NODE_UI + 2;
  return (
    <>
      <FloatingBox side="below" style={{ translate: shiftFrom(size, bar, places.bar), zIndex }}>
        <div ref={barRef} className={styles.box}>
          <LayerToolbar holder={holder} layer={layer} />
        </div>
      </FloatingBox>
      {tool && (
        <FloatingBox side="below" style={{ translate: shiftFrom(size, panel, places.panel), zIndex }}>
          <div ref={panelRef} className={styles.box}>
            <ClearBox>
              <ToolPanel key={tool} holder={holder} layer={layer} />
            </ClearBox>
          </div>
        </FloatingBox>
      )}
    </>
  );
}

function ToolPanel(props: { holder: LayerHolder; layer: Layer }) {
  const tool = layerSelectionStore(state => state.tool);
  if (tool === 'recolor') return <LayerRecolorBar {...props} />;
  if (tool === 'history') return <LayerHistoryPanel {...props} />;
  return tool && <LayerPromptBar mode={tool} {...props} />;
}

interface BoxSelectionProps {
  nodeId: string;
  stack: LayerStack;
  box: LayerBox | undefined;
}

/** Tells the user to draw a box, and then asks what is in it. */
function BoxSelection({ nodeId, stack, box }: BoxSelectionProps) {
  const [label, setLabel] = useState('');
  const zoom = useViewportStore(({ transform }) => transform[2]);
  function submit() {
    if (!box) return;
    splitBox(nodeId, stack, box, label.trim());
  }
  return (
    <>
      {box && (
        <div
          className={canvasStyles.drawn}
          style={{ ...boxStyle(box), '--px': `${1 / zoom}px` } as CSSProperties}
        />
      )}
      <FloatingBox side="below">
        <ClearBox>
          {box ? (
            <div className={styles.panel}>
              <div className={`cx-row ${styles.row}`}>
                <TextField
                  autoFocus
                  aria-label="框选内容"
                  placeholder="这一块是什么？（可留空）"
                  value={label}
                  onChange={setLabel}
                  onKeyDown={event => {
                    if (isComposingKey(event)) return;
                    if (event.key === 'Enter') submit();
                    if (event.key === 'Escape') setPendingBox(undefined);
                  }}
                />
                <SplitPrice />
                <Button size="sm" onClick={submit}>
                  拆出
                </Button>
                <Button size="sm" variant="ghost" onClick={() => setPendingBox(undefined)}>
                  取消
                </Button>
              </div>
            </div>
          ) : (
            <div role="status" className={styles.hint}>
              在图上框出要拆出的部分
            </div>
          )}
        </ClearBox>
      </FloatingBox>
    </>
  );
}
