import { Check, WandSparkles, X } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useOpenDocument } from '@/canvas/model/hooks';
import { openDocument } from '@/canvas/model/openDocument';
import { createLog } from '@/common/log';
import { ChannelPicker } from '@/generation/panels/ChannelPicker';
import { Button } from '@/kit/controls/Button';
import { Tabs } from '@/kit/controls/Tabs';
import { toast } from '@/kit/dialogs/toast';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import { listRetouchHistory, type RetouchHistoryItem } from '../../pictureRuns/history';
import { insertDraft, insertImage } from '../../pictureRuns/insertResult';
import { readImageToolRun } from '../../pictureRuns/records';
import type { RetouchedNode, Shot } from '../records';
import type { RetouchScene } from '../scene/openScene';
import { DraftLayer } from './DraftLayer';
import { HistoryList } from './HistoryList';
import { ImageBar } from './ImageBar';
import { ParamsTab } from './ParamsTab';
import styles from './panel.module.css';
import { StyleBar } from './StyleBar';
import { listenToSceneKeys } from './sceneKeys';
import { ToolDock } from './ToolDock';
import { useImageModel } from './useChoices';
import { useRetouchScene } from './useRetouchScene';
import { useRetouchWork } from './useRetouchWork';
import { useSteadyCanvas } from './useSteadyCanvas';

const log = createLog('RetouchCanvas');

/** A photo on a canvas, on which the user draws and writes the changes that a model is to make. */
export function RetouchPanel({
  request: { nodeId, imageUrl, isBoard },
  onClose,
}: OverlayProps<RetouchedNode>) {
  usePanelTracking('tool.retouch');
  useSteadyCanvas();
  const work = useRetouchWork(nodeId, imageUrl);
  const model = useImageModel();
  const stage = useRef<HTMLDivElement>(null);
  const { scene, hasFailed, retry } = useRetouchScene(stage, {
    imageUrl,
    isBoard,
    kept: work.scene,
    marks: work.marks,
    onMarks: work.keepMarks,
    onKeep: work.keep,
  });
  const [openedAt] = useState(Date.now);

  /** Results lie nowhere on the canvas until they are inserted, and who looks for them there must know it. */
  function close() {
    const removedIds = scene?.state.getState().removedDraftIds;
    const isLeft = listRetouchHistory(openDocument.nodes, nodeId).some(
      item =>
        item.createdAt > openedAt &&
        item.status !== 'error' &&
        !item.inserted &&
        !removedIds?.includes(item.nodeId),
    );
    if (isLeft) toast.info('修图结果在「AI修图」的「历史」里，可以从那里插入画布', 6000);
    onClose();
  }

  return (
    <WorkbenchFrame
      title="AI修图面板"
      icon={<WandSparkles size={16} />}
      subject={isBoard && '白板'}
      actions={
        <ChannelPicker
          label="选择生图模型"
          groups={model.groups}
          value={model.modelId}
          onChange={model.onModelChange}
        />
      }
      onClose={close}
      loading={scene ? undefined : '正在打开图片…'}
      failure={
        hasFailed
          ? { title: '图片加载失败', hint: '它可能已被移动或删除，也可能暂时无法读取', onRetry: retry }
          : undefined
      }
    >
      <div className={styles.panel}>
        <div ref={stage} className={styles.canvas} />
        {scene && <OpenPanel nodeId={nodeId} scene={scene} work={work} model={model} />}
      </div>
    </WorkbenchFrame>
  );
}

type Tab = 'params' | 'history';

interface OpenPanelProps {
  nodeId: string;
  scene: RetouchScene;
  work: ReturnType<typeof useRetouchWork>;
  model: ReturnType<typeof useImageModel>;
}

function OpenPanel({ nodeId, scene, work, model }: OpenPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  const [tab, setTab] = useState<Tab>('params');
  const [capturing, setCapturing] = useState<{ preview?: Blob }>();
  const nodes = useOpenDocument('nodes');
  const removedIds = useStore(scene.state, state => state.removedDraftIds);
  const items = useMemo(
    () => listRetouchHistory(nodes, nodeId).filter(item => !removedIds.includes(item.nodeId)),
    [nodes, nodeId, removedIds],
  );
  useEffect(() => scene.showResults(items), [scene, items]);
  useEffect(() => {
    const frame = panel.current?.closest('[role="dialog"]');
    if (frame) return listenToSceneKeys(scene, frame);
  }, [scene]);

  async function capture(take: RetouchScene['applySnapshot']) {
    setCapturing({});
    setTab('params');
    const shot = await take(preview => setCapturing({ preview }));
    if (shot) work.setShot(shot);
    setCapturing(undefined);
    return shot;
  }
  /** Captures anew if marks were drawn since, so that they are sent too. */
  const latestOf = async (shot: Shot) =>
    scene.isOutdated(shot) ? capture(onPreview => scene.retake(shot, onPreview)) : shot;

  function reuse({ prompt, inputs, data }: RetouchHistoryItem) {
    if (inputs) {
      const { referenceImages = [], ...pictures } = inputs;
      const instructions = readImageToolRun(data)?.localInstructions;
      work.reuse({ prompt, referenceImages, shot: { ...pictures, instructions } });
    } else work.reuse({ prompt });
    setTab('params');
  }

  /** Inserts a result into the project's canvas. Answers false when there is nothing to insert. */
  function insertResult(item: RetouchHistoryItem | undefined): boolean {
    if (!item?.image) return false;
    if (item.inserted) insertImage({ sourceNodeId: nodeId, image: item.image });
    else insertDraft({ sourceNodeId: nodeId, nodeId: item.nodeId });
    return true;
  }

  async function insertSelected(draftNodeId: string | undefined) {
    if (draftNodeId && insertResult(items.find(item => item.nodeId === draftNodeId))) return;
    try {
      const image = await scene.exportSelected();
      if (image) insertImage({ sourceNodeId: nodeId, image });
    } catch (error) {
      log.error('插入导出失败：', error);
      toast.error('导出图片失败，请重试');
    }
  }

  const isInserted = (id: string) => items.some(item => item.nodeId === id && item.inserted);
  return (
    <>
      <div ref={panel} className={styles.overlay}>
        <DraftLayer scene={scene} items={items} />
        <ImageBar scene={scene} isInserted={isInserted} onInsert={id => void insertSelected(id)} />
        <StyleBar scene={scene} />
        <FrameBar scene={scene} onSnapshot={() => void capture(scene.applySnapshot)} />
        <ToolDock scene={scene} onCapture={() => capturing || scene.beginSnapshot()} />
      </div>
      <aside aria-label="修图设置" className={styles.sidebar} onFocus={scene.endWriting}>
        <Tabs
          value={tab}
          tabs={[
            { value: 'params', label: '参数' },
            { value: 'history', label: '历史', badge: items.length || undefined },
          ]}
          onChange={setTab}
        />
        {tab === 'params' ? (
          <ParamsTab
            nodeId={nodeId}
            scene={scene}
            work={work}
            model={model}
            capturing={capturing}
            latestOf={latestOf}
          />
        ) : (
          <HistoryList items={items} onReuse={reuse} onInsert={insertResult} />
        )}
      </aside>
    </>
  );
}

/** The buttons that confirm or cancel the framed part. */
function FrameBar({ scene, onSnapshot }: { scene: RetouchScene; onSnapshot(): void }) {
  const framing = useStore(scene.state, state => state.framing);
  if (!framing) return null;
  const isCrop = framing === 'crop';
  return (
    <div
      role="toolbar"
      aria-label={isCrop ? '裁剪图片' : '选择截图范围'}
      className={`cx-panel ${styles.frameBar}`}
    >
      {isCrop ? '拖动选框的边角，选出要留下的部分' : '拖动选框的边角，框住要发给模型的画面'}
      <Button size="sm" variant="secondary" iconLeft={<X />} onClick={scene.cancelFrame}>
        取消
      </Button>
      <Button size="sm" iconLeft={<Check />} onClick={isCrop ? () => void scene.applyCrop() : onSnapshot}>
        {isCrop ? '确认裁剪' : '确认截图'}
      </Button>
    </div>
  );
}
