import { arrayMove } from '@dnd-kit/sortable';
import { GripVertical, Pin, PinOff } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Sortable, useSortableRow } from '@/kit/lists/Sortable';
import { Modal } from '@/kit/overlays/Modal';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { NodeToolbarAction, ToolbarKind } from '../records';
import styles from './customise.module.css';
import {
  defaultPinnedIds,
  isDefaultLayout,
  pinnedIds,
  saveToolbarLayout,
  toolsOf,
  useToolbarPrefs,
} from './toolbarPrefs';

interface ToolbarCustomizeDialogProps {
  kind: ToolbarKind;
  /** All actions of the kind, also those that this node has no use for. */
  tools: NodeToolbarAction[];
  onClose(): void;
}

/** Lets the user choose and order a toolbar's buttons. Nothing is stored before "完成". */
export function ToolbarCustomizeDialog({ kind, tools, onClose }: ToolbarCustomizeDialogProps) {
  const [ids, setIds] = useState(() => pinnedIds(useToolbarPrefs.getState()[kind], tools));
  const pinned = toolsOf(ids, tools);

  const reorder = (id: string, overId: string) =>
    setIds(arrayMove(ids, ids.indexOf(id), ids.indexOf(overId)));

  function finish() {
    saveToolbarLayout(kind, ids, tools);
    onClose();
  }

  const footer = (
    <>
      <Button
        variant="ghost"
        disabled={isDefaultLayout(ids, tools)}
        onClick={() => setIds(defaultPinnedIds(tools))}
      >
        恢复默认
      </Button>
      <Button onClick={finish}>完成</Button>
    </>
  );
  return (
    <Modal
      open
      title="自定义工具栏"
      width={760}
      classNames={{ scrim: 'nokey' }}
      footer={footer}
      onClose={onClose}
    >
      <p className={styles.hint}>拖动排序，将常用工具固定在工具栏</p>
      <div className={styles.columns}>
        <Sortable items={pinned} onMove={reorder}>
          <Column title="已固定" emptyText="没有固定的工具">
            {pinned.map(tool => (
              <PinnedToolRow
                key={tool.id}
                tool={tool}
                onUnpin={() => setIds(ids.filter(id => id !== tool.id))}
              />
            ))}
          </Column>
        </Sortable>
        <Column title="更多工具" emptyText="所有工具都已固定">
          {tools
            .filter(({ id }) => !ids.includes(id))
            .map(tool => (
              <li key={tool.id} className={styles.row}>
                <span className={styles.tool}>
                  <tool.icon aria-hidden />
                  {tool.label}
                </span>
                <Tooltip content="固定到工具栏">
                  <IconButton label={`固定${tool.label}`} onClick={() => setIds([...ids, tool.id])}>
                    <Pin />
                  </IconButton>
                </Tooltip>
              </li>
            ))}
        </Column>
      </div>
    </Modal>
  );
}

function Column({ title, emptyText, children }: { title: string; emptyText: string; children: ReactNode[] }) {
  return (
    <section className={styles.column} aria-label={title}>
      <h3>{title}</h3>
      {children.length > 0 ? <ul>{children}</ul> : <p>{emptyText}</p>}
    </section>
  );
}

function PinnedToolRow({ tool, onUnpin }: { tool: NodeToolbarAction; onUnpin(): void }) {
  const { row, handle } = useSortableRow(tool.id);
  return (
    <li {...row} className={styles.row}>
      <button type="button" className={styles.tool} {...handle}>
        <GripVertical className={styles.grip} aria-hidden />
        <tool.icon aria-hidden />
        {tool.label}
      </button>
      <Tooltip content="取消固定">
        <IconButton label={`取消固定${tool.label}`} onClick={onUnpin}>
          <PinOff />
        </IconButton>
      </Tooltip>
    </li>
  );
}
