import { BoxSelect, FileImage, ImagePlus, LayoutPanelLeft, Redo2, RefreshCw, Undo2 } from 'lucide-react';
import { useMemo, useSyncExternalStore } from 'react';
import { useIsReadonly, useOpenDocument, useOpenNode } from '@/canvas/model/hooks';
import { isContent } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { coversCanvas } from '@/kit/covers/covers';
import { useHeard } from '@/kit/useHeard';
import { zLayers } from '@/kit/zLayers';
import type { OverlayProps } from '../../../frame/records';
import { layerHistoryStore } from '../../stack/history';
import type { LayerStack } from '../../stack/records';
import { readLayerStack } from '../../stack/stack';
import { addPictureLayer } from '../actions/pictures';
import { usePictureMenu } from '../edit/usePictureMenu';
import { layersOfNode, stepLayers } from '../holder';
import { savePsd } from '../psd/savePsd';
import { splitAnew, splitDeeper } from '../requests';
import { SplitPrice } from '../SplitPrice';
import { selectLayer, setBoxSelect, useBoxSelect, useSelectedLayer } from '../selection';
import { LayerList } from './LayerList';
import { LayerToolButton } from './LayerToolButton';
import styles from './sidePanel.module.css';

/** The panel beside the canvas while a layers node is selected. */
export function LayerNodeSidePanel({ request: { nodeId } }: OverlayProps<{ nodeId: string }>) {
  const node = useOpenNode(nodeId);
  const [selectedId, another] = useOpenDocument('selectedNodeIds');
  if (selectedId !== nodeId || another) return null;
  const stack = node && isContent(node) ? readLayerStack(node.data) : undefined;
  if (!stack) return null;
  return <PanelBody nodeId={nodeId} stack={stack} />;
}

const useCanStep = (nodeId: string, direction: 'undo' | 'redo') =>
  useSyncExternalStore(layerHistoryStore.subscribe, () => layerHistoryStore.canStep(nodeId, direction));

function PanelBody({ nodeId, stack }: { nodeId: string; stack: LayerStack }) {
  const holder = useMemo(() => layersOfNode(nodeId), [nodeId]);
  const isReadonly = useIsReadonly();
  const canResplit = useHeard('orvex_layer_resplit_request');
  const canExport = useHeard('orvex_layer_export_request');
  const isSplitting = stack.status === 'splitting';
  const canEdit = !isReadonly && !isSplitting;
  const selectedId = useSelectedLayer(nodeId);
  const canUndo = useCanStep(nodeId, 'undo');
  const canRedo = useCanStep(nodeId, 'redo');
  const pictures = usePictureMenu(nodeId, source => void addPictureLayer(holder, source));
  return (
    <aside
      ref={coversCanvas('rail')}
      aria-label="图层"
      className={`cx-panel nokey ${styles.panel}`}
      style={{ zIndex: zLayers.CHROME }}
    >
      <header>
        <h2 className="cx-title">图层</h2>
        <span className={styles.count}>{stack.layers.length}</span>
        {!isReadonly && (
          <>
            <IconButton
              size="sm"
              label="撤销图层操作"
              title="撤销"
              disabled={!canEdit || !canUndo}
              onClick={() => stepLayers(nodeId, 'undo')}
            >
              <Undo2 size={14} />
            </IconButton>
            <IconButton
              size="sm"
              label="重做图层操作"
              title="重做"
              disabled={!canEdit || !canRedo}
              onClick={() => stepLayers(nodeId, 'redo')}
            >
              <Redo2 size={14} />
            </IconButton>
          </>
        )}
      </header>
      {!isReadonly && (
        <div className={styles.tools}>
          {canResplit && <BoxSelectButton nodeId={nodeId} disabled={!canEdit} />}
          <LayerToolButton
            icon={<ImagePlus />}
            label="添加图层"
            disabled={!canEdit}
            onClick={event => pictures.openMenu(event.currentTarget)}
          />
          {canResplit && <ResplitButton nodeId={nodeId} disabled={!canEdit} />}
        </div>
      )}
      {stack.layers.length > 0 ? (
        <LayerList
          holder={holder}
          stack={stack}
          selectedId={selectedId}
          isReadonly={!canEdit}
          onSelect={layerId => selectLayer(nodeId, layerId)}
          onSplitDeeper={layer => (canResplit && layer.image ? () => splitDeeper(nodeId, layer) : undefined)}
          onExport={({ id, image }) =>
            canExport && image
              ? () => sendWindowEvent('orvex_layer_export_request', { nodeId, layerId: id })
              : undefined
          }
        />
      ) : (
        <p className={styles.empty}>{isSplitting ? '图层拆出后会显示在这里' : '没有图层'}</p>
      )}
      <footer>
        <Button
          variant="secondary"
          size="sm"
          iconLeft={<FileImage />}
          disabled={isSplitting || stack.layers.length === 0}
          onClick={() => void savePsd(stack, nodeId)}
        >
          导出 PSD
        </Button>
        {!isReadonly && (
          <Button
            size="sm"
            iconLeft={<LayoutPanelLeft />}
            disabled={!canEdit || stack.layers.length === 0}
            onClick={() => sendWindowEvent('orvex_open_layer_workbench', { nodeId })}
          >
            图层工作台
          </Button>
        )}
      </footer>
      {pictures.overlays}
    </aside>
  );
}

/** Lets the user draw a box around the thing to split out. */
function BoxSelectButton({ nodeId, disabled }: { nodeId: string; disabled: boolean }) {
  const isOn = useBoxSelect(nodeId);
  return (
    <LayerToolButton
      icon={<BoxSelect />}
      label="框选拆分"
      title="在图上框出要拆出的部分"
      active={isOn}
      disabled={disabled}
      onClick={() => setBoxSelect(nodeId, !isOn)}
    />
  );
}

function ResplitButton({ nodeId, disabled }: { nodeId: string; disabled: boolean }) {
  return (
    <LayerToolButton
      icon={<RefreshCw />}
      label="重拆"
      title="重新拆分整张图"
      disabled={disabled}
      onClick={() => void splitAnew(nodeId)}
    >
      <SplitPrice />
    </LayerToolButton>
  );
}
