import { X } from 'lucide-react';
import { useStore } from 'zustand';
import { NodeLoadingCard } from '@/canvas/nodes/body/loading/NodeLoadingCard';
import { ErrorOverlay } from '@/canvas/nodes/run/ErrorOverlay';
import { IconButton } from '@/kit/controls/IconButton';
import { usePointerDrag } from '@/kit/pointerDrag';
import type { RetouchHistoryItem } from '../../pictureRuns/history';
import { repeatImageToolRun } from '../../pictureRuns/imageToolRun';
import type { Rect } from '../records';
import { placeOfDraft } from '../scene/drafts';
import type { RetouchScene } from '../scene/openScene';
import { onStage } from './onStage';
import styles from './stage.module.css';

/** Shows running and failed runs at their places beside the photo. */
export function DraftLayer({ scene, items }: { scene: RetouchScene; items: readonly RetouchHistoryItem[] }) {
  const baseRect = useStore(scene.state, state => state.baseRect);
  const draftPlaces = useStore(scene.state, state => state.draftPlaces);
  return items.map(item => {
    const rect = placeOfDraft(item.nodeId, items, { baseRect, draftPlaces }, scene.isBoard);
    return item.status !== 'success' && rect ? (
      <DraftCard key={item.nodeId} scene={scene} item={item} rect={rect} />
    ) : null;
  });
}

interface DraftCardProps {
  scene: RetouchScene;
  item: RetouchHistoryItem;
  rect: Rect;
}

function DraftCard({ scene, item: { nodeId, status, data }, rect }: DraftCardProps) {
  const drag = usePointerDrag();
  return (
    <div
      className={styles.draft}
      style={onStage(rect)}
      onPointerDown={event => {
        if (event.button !== 0 || (event.target as Element).closest('button')) return;
        event.preventDefault();
        event.stopPropagation();
        const { clientX, clientY } = event;
        const zoom = scene.viewport.zoom();
        drag.start(event, {
          onMove: moved =>
            scene.placeDraft(nodeId, {
              ...rect,
              left: rect.left + (moved.clientX - clientX) / zoom,
              top: rect.top + (moved.clientY - clientY) / zoom,
            }),
          onEnd: scene.endPlacing,
        });
      }}
    >
      {status === 'loading' ? (
        <NodeLoadingCard progressNodeId={nodeId} startedAt={data.loadingStartedAt} />
      ) : (
        <>
          <ErrorOverlay node={{ id: nodeId, data }} onRetry={() => repeatImageToolRun(nodeId)} />
          <IconButton
            label="删除这条失败记录"
            size="sm"
            className={styles.dismiss}
            onClick={() => scene.removeFailure(nodeId)}
          >
            <X size={14} />
          </IconButton>
        </>
      )}
    </div>
  );
}
