import { useViewportStore } from '@xyflow/react';
import { Layers } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import { useIsReadonly } from '@/canvas/model/hooks';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { Notice } from '@/canvas/nodes/body/placeholders';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { ErrorOverlay } from '@/canvas/nodes/run/ErrorOverlay';
import { isJustMade } from '@/canvas/nodes/shell/isJustMade';
import { Banner } from '@/kit/status/Banner';
import { Spinner } from '@/kit/status/Loading';
import { humanizeErrorText } from '@/models/errors/errorText';
import { useOrderNote } from '@/orders/notes';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject } from '@/projects/open/openProject';
import { smallPictureSide } from '@/storage/media/smallPictures';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { undrawnLayers } from '../../stack/composites';
import type { LayerStack } from '../../stack/records';
import { readLayerStack } from '../../stack/stack';
import { readLayerEdit } from '../../work/layerEdit';
import { failedEdit, splitPart } from '../../work/layerWork';
import { setLayerRect } from '../actions/arrange';
import { LayerCanvas } from '../canvas/LayerCanvas';
import { layersOfNode } from '../holder';
import {
  clearLayerSelection,
  layerSelectionStore,
  openLayerTool,
  selectLayer,
  setLayerMoving,
  setPendingBox,
  useBoxSelect,
  useSelectedLayer,
} from '../selection';
import { LayerExpiredHint } from './LayerExpiredHint';
import styles from './layersNode.module.css';

/** The long edge of sharp pictures: enough for a node that fills a large part of the window. */
const sharpEdge = 1280;

/** The inside of a layers node: the layers while the user works on them, otherwise the one picture drawn from them. */
export function LayersNode({ node }: { node: NodeView }) {
  const stack = readLayerStack(node.data);
  if (!stack) return <Notice Icon={Layers} title="多图层节点" hint="图层数据缺失" />;
  return <StackBody node={node} stack={stack} />;
}

function StackBody({ node, stack }: { node: NodeView; stack: LayerStack }) {
  const { id, data, selected, lodActive } = node;
  const isSplitting = stack.status === 'splitting';
  const [isReady, setIsReady] = useState(false);
  // The layers also show until the node's picture contains the last change.
  const isLive =
    (selected && !lodActive) || isSplitting || ((selected || isReady) && undrawnLayers(data) !== undefined);
  // Layers that have just arrived from a split still have to load.
  if ((!isLive || isSplitting) && isReady) setIsReady(false);
  // Who pulls at a copy that has just been put there means the whole of it, until he has clicked into it.
  const [isUntouched, setUntouched] = useState(() => isJustMade(id) && stack.layers.length > 0);
  if (isUntouched && !selected) setUntouched(false);
  const setReady = useCallback(() => setIsReady(true), []);
  const [failed, setFailed] = useState<readonly string[]>([]);
  const onPictureError = useCallback(
    (layerId: string) => setFailed(known => (known.includes(layerId) ? known : [...known, layerId])),
    [],
  );
  const boxSelect = useBoxSelect(id);
  const hasExpired = stack.layers.some(layer => failed.includes(layer.id));
  return (
    <>
      {(!isLive || !isReady || isSplitting) && <Composite data={data} isFaint={isSplitting} />}
      {isLive && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the layer list does the same with the keyboard
        // biome-ignore lint/a11y/useKeyWithClickEvents: the same
        <div
          className={styles.layers}
          data-ready={isReady || isSplitting || undefined}
          onClick={() => setUntouched(false)}
        >
          <LiveLayers
            node={node}
            stack={stack}
            isUntouched={isUntouched}
            onPictureError={onPictureError}
            onReady={isSplitting ? undefined : setReady}
          />
        </div>
      )}
      {isSplitting && <Progress nodeId={id} stack={stack} />}
      <EditFailure node={node} />
      {!isSplitting && stack.status === 'error' && <Failure node={node} stack={stack} />}
      {!isSplitting && hasExpired && !boxSelect && (
        <LayerExpiredHint hint="在右侧图层面板点「重拆」可重新分层" />
      )}
      {!isSplitting && stack.status !== 'error' && stack.layers.length === 0 && (
        <div className={styles.empty}>
          <Notice Icon={Layers} title="没有图层" hint="选中节点后在右侧面板重拆" />
        </div>
      )}
    </>
  );
}

/** The node's picture, shown while nobody works on its layers, and until they have loaded. */
function Composite({ data, isFaint }: { data: NodeView['data']; isFaint: boolean }) {
  const src = useDisplayMediaUrl(data.thumbnail || data.image);
  return src && <GatedImage src={src} className={styles.composite} data-faint={isFaint || undefined} />;
}

interface LiveLayersProps {
  node: NodeView;
  stack: LayerStack;
  isUntouched: boolean;
  onPictureError(layerId: string): void;
  onReady: (() => void) | undefined;
}

function LiveLayers({ node, stack, isUntouched, onPictureError, onReady }: LiveLayersProps) {
  const { id, selected, lodActive, size } = node;
  const holder = useMemo(() => layersOfNode(id), [id]);
  const isReadonly = useIsReadonly();
  const selectedId = useSelectedLayer(id);
  const boxSelect = useBoxSelect(id);
  const isWhole = isUntouched && !selectedId && !boxSelect;
  const hasPendingBox = layerSelectionStore(({ nodeId, pendingBox }) => nodeId === id && !!pendingBox);
  const zoom = useViewportStore(({ transform }) => transform[2]);
  const edgeOnScreen = Math.max(size.width, size.height) * zoom * window.devicePixelRatio;
  return (
    <LayerCanvas
      nodeId={id}
      stack={stack}
      selectedId={lodActive ? undefined : selectedId}
      isInteractive={
        selected && !lodActive && stack.status !== 'splitting' && !isReadonly && !hasPendingBox && !isWhole
      }
      boxSelect={boxSelect}
      maxEdge={sharpEdge}
      isSmall={edgeOnScreen <= smallPictureSide}
      pixel={1 / zoom}
      onSelect={layerId => (layerId ? selectLayer(id, layerId) : clearLayerSelection())}
      onFrame={(layerId, to, from) => setLayerRect(holder, layerId, to, from)}
      onMoving={setLayerMoving}
      onBox={setPendingBox}
      onText={layerId => {
        selectLayer(id, layerId);
        openLayerTool('retext');
      }}
      onPictureError={onPictureError}
      onReady={onReady}
    />
  );
}

function Progress({ nodeId, stack: { progress, imageSize } }: { nodeId: string; stack: LayerStack }) {
  const count = progress ? ` ${progress.done}/${progress.total}` : '';
  const waitsFor = useOrderNote({ projectId: currentProject()?.id, id: nodeId, part: splitPart });
  return (
    <div role="status" className={styles.strip} data-edge="top">
      <Spinner size={12} />
      {waitsFor ?? `图层拆分中${count}${imageSize ? ` · ${imageSize}` : ''}`}
    </div>
  );
}

/** Tells why the last edit has failed. The message stays, since an edit takes minutes and the user may be away. */
function EditFailure({ node: { id, data } }: { node: NodeView }) {
  const edit = readLayerEdit(data);
  if (!edit?.failure) return null;
  const close = () => void changeWorkbench(id, now => failedEdit(now, { keepsPainting: true }));
  return (
    <Banner variant="err" className={`nodrag ${styles.failure}`} onClose={close}>
      {`${edit.name}失败：${edit.failure}`}
    </Banner>
  );
}

function Failure({ node, stack }: { node: NodeView; stack: LayerStack }) {
  const errorMessage = node.data.errorMessage?.trim() || humanizeErrorText(stack.errors?.[0] ?? '');
  return <ErrorOverlay node={{ ...node, data: { ...node.data, errorMessage } }} showOverContent />;
}
