import { FileImage, Layers, Redo2, Undo2 } from 'lucide-react';
import { type CSSProperties, useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { listenToUndoKeys } from '@/canvas/model/history/undoKeys';
import { useOpenNode } from '@/canvas/model/hooks';
import { getNodeCaption } from '@/canvas/model/nodeNames';
import { isContent } from '@/canvas/model/records';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { IconButton } from '@/kit/controls/IconButton';
import { Slider } from '@/kit/controls/Slider';
import { chooseDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { useOneQuestion } from '@/kit/dialogs/useOneQuestion';
import { isComposingKey, isTypingTarget, leaveFocusedField } from '@/kit/keys';
import { isUnderDialog } from '@/kit/overlays/overlayStack';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import type { OverlayProps } from '../../../frame/records';
import { WorkbenchFrame } from '../../../frame/WorkbenchFrame';
import type { Layer, LayerStack } from '../../stack/records';
import { findLayer, isBackgroundLayer, patchLayer, readLayerStack } from '../../stack/stack';
import { deleteLayer, setLayerRect } from '../actions/arrange';
import { replaceLayerImage } from '../actions/pictures';
import { LayerCanvas } from '../canvas/LayerCanvas';
import { LayerExpiredHint } from '../node/LayerExpiredHint';
import { LayerList } from '../panel/LayerList';
import { savePsd } from '../psd/savePsd';
import { clearLayerSelection, selectLayer, useSelectedLayer } from '../selection';
import { createLayerDraft, isUnapplied, type LayerDraft } from './draft';
import { LayerAdjustPanel } from './LayerAdjustPanel';
import { LayerTextPanel } from './LayerTextPanel';
import { changeText, convertToText, revertText } from './textLayers';
import styles from './workbench.module.css';

const title = '图层工作台';
const shownEdge = 2048;

const room = `[aria-label="${title}"]`;
/** A size counts while it is typed, so it is undone like any other change. */
const undoRoots = `${room}, ${room} input[type="number"]:valid`;

/** The workbench's keyboard shortcuts. */
function useWorkbenchKeys(draft: LayerDraft, selectedId: string | undefined) {
  useEffect(() => listenToUndoKeys(undoRoots, draft), [draft]);
  useEffect(() => {
    if (!selectedId) return;
    function press(event: KeyboardEvent) {
      if (event.key !== 'Delete' && event.key !== 'Backspace') return;
      if (isUnderDialog() || isComposingKey(event) || isTypingTarget(event.target)) return;
      event.preventDefault();
      if (selectedId) deleteLayer(draft, selectedId);
    }
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [draft, selectedId]);
}

/** Asks before closing whether unapplied changes should reach the node. */
function useLeaving(draft: LayerDraft, onClose: () => void) {
  const askOnce = useOneQuestion();
  async function apply(): Promise<boolean> {
    leaveFocusedField();
    const isApplied = await draft.apply();
    if (!isApplied) toast.error('该节点正在处理，请等当前任务结束');
    return isApplied;
  }
  async function leave(): Promise<boolean> {
    // Leaving the field sends the words that were typed last, which are then drawn.
    leaveFocusedField();
    await draft.whenWhole();
    if (draft.store.getState().changes.length > 0) {
      const answer = await askOnce(() =>
        chooseDialog({
          title: '把修改应用到节点？',
          message: '图层工作台里的修改还没有应用。',
          confirmLabel: '应用',
          altLabel: '放弃修改',
          cancelLabel: '继续编辑',
          danger: false,
        }),
      );
      if (!answer || answer === 'cancel' || (answer === 'confirm' && !(await apply()))) return false;
      draft.drop();
    }
    onClose();
    return true;
  }
  const leaveNow = useEffectEvent(leave);
  useEffect(
    () =>
      addLeaveGuard({
        save: async () => {},
        leave: () => leaveNow(),
        holdsUnsaved: () => isUnapplied(draft.store.getState()),
      }),
    [draft],
  );
  return { apply, leave };
}

/** A node's layers in the whole window. All changes made here reach the node as one step. */
export function LayerWorkbench({ request: { nodeId }, onClose }: OverlayProps<{ nodeId: string }>) {
  const node = useOpenNode(nodeId);
  const data = node && isContent(node) ? node.data : undefined;
  const stored = readLayerStack(data);
  const draft = useMemo(() => createLayerDraft(nodeId), [nodeId]);
  const state = useStore(draft.store);
  const stack = useMemo(() => stored && draft.shown(stored, state), [stored, draft, state]);
  const selectedId = useSelectedLayer(nodeId);
  useWorkbenchKeys(draft, selectedId);
  const { apply, leave } = useLeaving(draft, onClose);
  const hasChanges = isUnapplied(state);
  if (!stack || !data) return null;

  const actions = (
    <>
      <IconButton label="撤销" title="撤销" disabled={!hasChanges} onClick={() => void draft.undo()}>
        <Undo2 />
      </IconButton>
      <IconButton label="重做" title="重做" disabled={state.undone.length === 0} onClick={draft.redo}>
        <Redo2 />
      </IconButton>
      <Button
        variant="secondary"
        size="sm"
        iconLeft={<FileImage />}
        disabled={stack.layers.length === 0}
        onClick={async () => {
          // The words that were typed last are still being drawn.
          await draft.whenWhole();
          await savePsd(draft.read() ?? stack, nodeId);
        }}
      >
        导出 PSD
      </Button>
      <Button
        size="sm"
        disabled={!hasChanges}
        onClick={async () => {
          await draft.whenWhole();
          // Nothing has come of it if the words couldn't be drawn, which the user was told.
          if (draft.store.getState().changes.length === 0 || !(await apply())) return;
          toast.success('已应用到节点');
          onClose();
        }}
      >
        应用到节点
      </Button>
    </>
  );
  const selected = selectedId === undefined ? undefined : findLayer(stack, selectedId);
  return (
    <WorkbenchFrame
      title={title}
      icon={<Layers size={18} />}
      subject={getNodeCaption(data)}
      actions={actions}
      onClose={() => void leave()}
    >
      <div className={styles.columns}>
        <aside aria-label="图层" className={styles.side}>
          <LayerList
            holder={draft}
            stack={stack}
            selectedId={selectedId}
            onSelect={layerId => selectLayer(nodeId, layerId)}
          />
        </aside>
        <Stage draft={draft} stack={stack} selectedId={selectedId} />
        <aside aria-label="图层属性" className={styles.side}>
          {selected ? (
            <Properties key={selected.id} draft={draft} layer={selected} />
          ) : (
            <p className={styles.note}>选一个图层，在这里调色、改文字或替换图片。</p>
          )}
        </aside>
      </div>
    </WorkbenchFrame>
  );
}

interface StageProps {
  draft: LayerDraft;
  stack: LayerStack;
  selectedId: string | undefined;
}

function Stage({ draft, stack, selectedId }: StageProps) {
  const { nodeId } = draft;
  const [hasExpired, setExpired] = useState(false);
  const onPictureError = useCallback(() => setExpired(true), []);
  const { width, height } = stack.source;
  return (
    <main className={styles.stage}>
      <div className={styles.picture} style={{ '--ratio': width / height } as CSSProperties}>
        <LayerCanvas
          nodeId={nodeId}
          stack={stack}
          selectedId={selectedId}
          isInteractive
          maxEdge={shownEdge}
          onSelect={layerId => (layerId ? selectLayer(nodeId, layerId) : clearLayerSelection())}
          onFrame={(layerId, to, from) => setLayerRect(draft, layerId, to, from)}
          onPictureError={onPictureError}
        />
      </div>
      {hasExpired && <LayerExpiredHint hint="关闭工作台后，在图层面板点「重拆」可重新拆分图层" />}
    </main>
  );
}

const percentOf = (value: number) => `${value}%`;
const degreesOf = (value: number) => `${value}°`;

function Properties({ draft, layer }: { draft: LayerDraft; layer: Layer }) {
  const { id, locked, opacity = 1, rotation = 0 } = layer;
  const isWorking = useStore(draft.store, state => state.isWorking);
  const drag = (fields: Partial<Layer>) =>
    draft.drag(`${Object.keys(fields)} ${id}`, stack => patchLayer(stack, id, fields));
  return (
    <>
      <section className={`cx-stack ${styles.section}`} aria-label="图层">
        <header>
          <h3 className="cx-cut cx-title">{layer.name}</h3>
        </header>
        <Slider
          label="不透明度"
          min={0}
          max={100}
          step={1}
          format={percentOf}
          value={Math.round(opacity * 100)}
          onChange={value => drag({ opacity: value === 100 ? undefined : value / 100 })}
          onCommit={draft.endGesture}
        />
        {!isBackgroundLayer(layer) && (
          <Slider
            label="旋转"
            min={-180}
            max={180}
            step={1}
            format={degreesOf}
            value={rotation}
            onChange={value => drag({ rotation: value || undefined })}
            onCommit={draft.endGesture}
          />
        )}
      </section>
      <LayerTextPanel
        layer={layer}
        isWorking={isWorking}
        onConvert={() => convertToText(draft, id)}
        onChange={changes => changeText(draft, id, changes)}
        onCommit={draft.endGesture}
        onRevert={() => revertText(draft, id)}
      />
      <LayerAdjustPanel
        layer={layer}
        onChange={adjustments => drag({ adjustments })}
        onCommit={draft.endGesture}
      />
      <section className={`cx-stack ${styles.section}`} aria-label="替换图片">
        <FileButton
          size="sm"
          accept="image/*"
          onChoose={file => draft.track(replaceLayerImage(draft, id, file))}
        >
          替换图片（换产品）
        </FileButton>
        {locked && <p className={styles.note}>已锁定的层也可替换（锁定只管拖拽）</p>}
      </section>
    </>
  );
}
