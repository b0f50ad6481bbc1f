import {
  type EdgeProps,
  getBezierPath,
  type InternalNode,
  useReactFlowStoreApi,
  ViewportPortal,
} from '@xyflow/react';
import { Scissors } from 'lucide-react';
import { type MouseEvent, memo, useLayoutEffect, useRef, useState } from 'react';
import { handleEdgeDelete } from '@/canvas/model/commands/edges';
import { usePerfLite } from '@/canvas/model/hooks';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { toast } from '@/kit/dialogs/toast';
import { usePrefersReducedMotion } from '@/kit/reducedMotion';
import type { FlowEdge } from '../projection/flowItems';
import { EdgeLight } from './EdgeLight';
import styles from './edges.module.css';

/** A line ends at the node's frame, wherever its handle is drawn. */
function nodeSideCoordinate(node: InternalNode | undefined, side: 'left' | 'right'): number | undefined {
  return node && node.internals.positionAbsolute.x + (side === 'right' ? (node.measured.width ?? 0) : 0);
}

/** The kit pans only where the bare canvas is dragged, and lines run everywhere. */
function panFromLine({ currentTarget, nativeEvent }: MouseEvent) {
  const pane = currentTarget.closest('.react-flow')?.querySelector('.react-flow__pane');
  pane?.dispatchEvent(new window.MouseEvent('mousedown', nativeEvent));
}

export const CanvasEdge = memo(function CanvasEdge(props: EdgeProps<FlowEdge>) {
  const { id, source, target, selected, data: { emphasis = 'none', animated = false } = {} } = props;
  const { nodeLookup } = useReactFlowStoreApi().nodesStore.getState();
  const [isHovered, setHovered] = useState(false);
  const isStill = [usePrefersReducedMotion(), usePerfLite()].includes(true);
  const isActive = isHovered || Boolean(selected) || emphasis !== 'none';
  const hasLight = !isStill && (isHovered || emphasis === 'lit');
  const isFlowing = animated && !isActive && !isStill;
  // Over the pictures between its ends, which would hide where it leads. They keep their clicks.
  const isLifted = emphasis === 'lit' && !selected;

  const group = useRef<SVGGElement>(null);
  useLayoutEffect(() => {
    if (!hasLight && !isFlowing) return;
    // Counted from the same moment, the lights and dashes of all connections run in step.
    for (const animation of group.current?.getAnimations({ subtree: true }) ?? []) animation.startTime = 0;
  }, [hasLight, isFlowing]);

  const sourceX = nodeSideCoordinate(nodeLookup.get(source), 'right') ?? props.sourceX;
  const targetX = nodeSideCoordinate(nodeLookup.get(target), 'left') ?? props.targetX;
  if (![sourceX, targetX, props.sourceY, props.targetY].every(Number.isFinite)) return null;
  const [path, middleX, middleY] = getBezierPath({ ...props, sourceX, targetX });

  function cut(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    if (isCanvasReadonly()) return;
    handleEdgeDelete(id);
    // A double click may have been meant for the canvas beside the line.
    toast.success('已删除连线（可撤销）');
  }

  const line = (
    <g ref={group}>
      <path
        d={path}
        className={`edge ${styles.line}`}
        data-active={isActive || undefined}
        data-dimmed={hasLight || undefined}
        data-dashed={animated ? (isFlowing ? 'flowing' : 'still') : undefined}
      />
      {hasLight && <EdgeLight path={path} />}
      <circle
        cx={targetX - 3}
        cy={props.targetY}
        r={3}
        className={styles.end}
        data-active={isActive || undefined}
      />
    </g>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard selects a connection and presses Delete
    <g
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onMouseDown={panFromLine}
      onDoubleClick={cut}
    >
      {isLifted ? (
        <ViewportPortal>
          <svg className={styles.lifted} aria-hidden>
            {line}
          </svg>
        </ViewportPortal>
      ) : (
        line
      )}
      <path d={path} className={styles.hitArea} />
      {selected && (
        <foreignObject x={middleX - 20} y={middleY - 20} width={40} height={40} className={styles.cutFrame}>
          <button type="button" className={styles.cut} aria-label="删除连线" onClick={cut}>
            <Scissors size={16} />
          </button>
        </foreignObject>
      )}
    </g>
  );
});
