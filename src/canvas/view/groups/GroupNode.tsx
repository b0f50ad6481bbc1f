import { Handle, type NodeProps, NodeResizer, Position } from '@xyflow/react';
import { type CSSProperties, memo, useEffect, useState, useSyncExternalStore } from 'react';
import { useIsReadonly, useOpenNode } from '@/canvas/model/hooks';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { isGroup } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';
import { onWindowEvent } from '@/common/windowEvents';
import { isComposingKey, takeFocus } from '@/kit/keys';
import { canvasViewport } from '../flow/viewport/canvasViewport';
import { groupActions } from './groupActions';
import { groupColorAt } from './groupColors';
import { shownGroupLabel } from './groupLabel';
import styles from './groupNode.module.css';

/** The frame around other nodes. */
export const GroupNode = memo(function GroupNode({ id, selected }: NodeProps) {
  const group = useOpenNode(id);
  const isReadonly = useIsReadonly();
  if (!group || !isGroup(group)) return null;
  const { solid, border, fill, ring } = groupColorAt(group.data.colorIndex);
  const colors = { '--solid': solid, '--line': selected ? solid : border, '--fill': fill, '--ring': ring };
  return (
    <div
      className={`cx-fill ${styles.group}`}
      style={colors as CSSProperties}
      data-selected={selected || undefined}
    >
      <div className={`cx-fill ${styles.frame}`} />
      {selected && !isReadonly && <Resizer />}
      <LabelChip groupId={id} label={shownGroupLabel(group)} />
      <Handle type="target" position={Position.Left} isConnectable={false} className={styles.port} />
      <Handle type="source" position={Position.Right} isConnectable={false} className={styles.port} />
    </div>
  );
});

const readZoom = () => Math.max(0.1, canvasViewport.current().zoom);

/**
 * The group's resize handles, which measure 12 to 24 pixels of the screen at any zoom. Its edges are taken from 14 pixels
 * outside. Inside, they leave room between the frame and its nodes, where the group is moved.
 */
function Resizer() {
  const zoom = useSyncExternalStore(canvasViewport.subscribe, readZoom);
  const sizes = {
    '--handle': `${clamp(12 * zoom, 12, 24) / zoom}px`,
    '--outside': `${14 / zoom}px`,
    '--inside': `${14 / Math.max(1, zoom)}px`,
  };
  return (
    <div className={styles.resizer} style={sizes as CSSProperties}>
      <NodeResizer minWidth={200} minHeight={150} autoScale={false} />
    </div>
  );
}

function LabelChip({ groupId, label }: { groupId: string; label: string }) {
  const [isEditing, setEditing] = useState(false);
  useEffect(
    () =>
      onWindowEvent('orvex_start_node_rename', ({ nodeId }) => {
        if (nodeId === groupId) setEditing(!isCanvasReadonly());
      }),
    [groupId],
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the command that renames
    <div
      className={styles.chip}
      onDoubleClick={event => {
        event.stopPropagation();
        setEditing(!isCanvasReadonly());
      }}
    >
      <span className={styles.dot} />
      {isEditing ? (
        <input
          ref={takeFocus}
          className={`nodrag nopan ${styles.field}`}
          aria-label="分组名称"
          defaultValue={label}
          onKeyDown={event => {
            if ((event.key !== 'Enter' && event.key !== 'Escape') || isComposingKey(event)) return;
            event.stopPropagation();
            if (event.key === 'Escape') event.currentTarget.value = label;
            event.currentTarget.blur();
            canvasViewport.element()?.focus({ preventScroll: true });
          }}
          onBlur={({ currentTarget }) => {
            setEditing(false);
            groupActions.rename(groupId, currentTarget.value);
          }}
        />
      ) : (
        <span className={styles.label}>{label}</span>
      )}
    </div>
  );
}
