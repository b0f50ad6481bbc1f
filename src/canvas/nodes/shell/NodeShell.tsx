import { type NodeProps, Position } from '@xyflow/react';
import { memo, useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import { nodeDisplaySize } from '@/canvas/model/geometry';
import { useOpenNode } from '@/canvas/model/hooks';
import { hasNodeMedia, hasSeveralImages } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { type ContentNode, isContent, type Size } from '@/canvas/model/records';
import { noteNodeMount } from '@/canvas/model/stalls/probes';
import { useLowDetail } from '@/canvas/view/modes/levelOfDetail';
import { useNodeImageHandling } from '../body/media/useNodeImageHandling';
import { NodeMediaBody } from '../body/NodeMediaBody';
import type { NodeView } from '../registry/records';
import { createNodeImageActions } from './imageActions';
import { MagneticHandle } from './MagneticHandle';
import { NodeNameLabel } from './NodeNameLabel';
import { NodeSlots } from './NodeSlots';
import { aspectRatioText } from './nodeSizing';
import { ResizeGrip } from './ResizeGrip';
import styles from './shell.module.css';
import { useHasTurn } from './useHasTurn';
import { useMediaSizing } from './useMediaSizing';

/** The kit also hands over the node's place, which changes in every frame of a drag and means nothing in here. */
const shownProps = ['id', 'selected', 'dragging', 'width', 'height', 'isConnectable'] as const;

type ShellProps = Pick<NodeProps, (typeof shownProps)[number]>;

/** Every content node of the canvas. It reads its own node from the document, and draws again for no other. */
export const NodeShell = memo(
  function NodeShell(props: ShellProps) {
    const node = useOpenNode(props.id);
    const hasTurn = useHasTurn();
    if (!node || !isContent(node)) return null;
    return hasTurn || props.selected ? <ContentShell {...props} record={node} /> : <WaitingShell />;
  },
  (before, after) => shownProps.every(name => before[name] === after[name]),
);

/** The kit measures the handles when a node comes, and draws no connection to a node that has none. */
function WaitingShell() {
  return (
    <div className={styles.waiting}>
      <MagneticHandle type="target" position={Position.Left} isConnectable={false} />
      <MagneticHandle type="source" position={Position.Right} isConnectable={false} />
    </div>
  );
}

function useIsOnlySelected(id: string, selected: boolean): boolean {
  const subscribe = useCallback(
    (listener: () => void) => (selected ? openDocument.subscribe('selectedNodeIds', listener) : () => {}),
    [selected],
  );
  return useSyncExternalStore(
    subscribe,
    () => selected && openDocument.selectedNodeIds.every(selectedId => selectedId === id),
  );
}

function ContentShell(props: ShellProps & { record: ContentNode }) {
  const { record, id, selected, dragging, width, height, isConnectable } = props;
  const { data } = record;
  const [isHovered, setHovered] = useState(false);
  const [resized, setResized] = useState<Size>();
  useEffect(noteNodeMount, []);
  const storedSize = nodeDisplaySize(record);
  const size = resized ?? (width && height ? { width, height } : storedSize);
  const media = useNodeImageHandling(id, data);
  const { pixels, handleMediaLoad } = useMediaSizing(id, data, storedSize);
  const node: NodeView = {
    id,
    data,
    size,
    selected,
    isOnlySelected: useIsOnlySelected(id, selected),
    isDragging: dragging,
    isResizing: resized !== undefined,
    isHovered,
    lodActive: useLowDetail(),
    actions: createNodeImageActions(id, data, size, pixels),
  };
  const hasMedia = hasNodeMedia(data);
  // The kit measures the handles as soon as the size changes, while a grid of pictures has only begun to unfold.
  const top = size.height / 2;
  // Several selected nodes have one for all.
  const handle = {
    isConnectable,
    hasKnob: isConnectable && (!selected || node.isOnlySelected),
    style: { top },
  };

  return (
    <article
      className={styles.shell}
      style={size}
      data-selected={selected || undefined}
      data-far={node.lodActive || undefined}
      data-several={hasSeveralImages(data) || undefined}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
    >
      <NodeMediaBody node={node} media={media} handleMediaLoad={handleMediaLoad} />
      {!data.foldStack && (!node.lodActive || selected) && (
        <NodeNameLabel
          nodeId={id}
          data={data}
          aspectRatio={hasMedia && pixels ? aspectRatioText(pixels) : undefined}
        />
      )}
      {!hasMedia && !data.foldStack && !node.lodActive && (
        <ResizeGrip nodeId={id} size={size} onResize={setResized} />
      )}
      <MagneticHandle type="target" position={Position.Left} {...handle} />
      <MagneticHandle type="source" position={Position.Right} {...handle} />
      <NodeSlots node={node} />
    </article>
  );
}
