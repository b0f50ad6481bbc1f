import { Box, Camera, ChevronRight, Eye, EyeOff, Lock, LockOpen, PersonStanding, Users } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useMemo, useRef, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { RenameField } from '@/kit/controls/RenameField';
import { SearchInput } from '@/kit/controls/SearchInput';
import { EmptyState } from '@/kit/status/EmptyState';
import { selectionOf } from '../../scene/selection';
import { director, useDirectorStore } from '../../store/director';
import { activateRow } from './activateRow';
import styles from './tree.module.css';
import { buildObjectTree, type ObjectTreeRow, type RowIcon } from './treeRows';

const icons: Record<RowIcon, typeof Box> = {
  camera: Camera,
  crowd: Users,
  geometry: Box,
  model: Box,
  character: PersonStanding,
};

export function ObjectRowIcon({ icon }: { icon: RowIcon }) {
  const Icon = icons[icon];
  return <Icon size={16} strokeWidth={1.8} aria-hidden />;
}

function rename({ crowdId, object }: ObjectTreeRow, name: string) {
  if (crowdId) director.updateCrowdLabel(crowdId, name);
  else if (object) director.renameObject(object, name);
}

function FlagButtons({ row: { object, name } }: { row: ObjectTreeRow }) {
  if (!object) return null;
  const { id, visible, locked } = object;
  return (
    <>
      <IconButton
        size="sm"
        label={`${visible ? '隐藏' : '显示'} ${name}`}
        data-set={!visible || undefined}
        onClick={() => director.toggleObjectVisible(id)}
      >
        {visible ? <Eye size={13} /> : <EyeOff size={13} />}
      </IconButton>
      <IconButton
        size="sm"
        label={`${locked ? '解锁' : '锁定'} ${name}`}
        data-set={locked || undefined}
        onClick={() => director.toggleObjectLocked(id)}
      >
        {locked ? <Lock size={13} /> : <LockOpen size={13} />}
      </IconButton>
    </>
  );
}

interface RowProps {
  row: ObjectTreeRow;
  isSelected: boolean;
  isExpanded: boolean;
  onToggle(): void;
}

function TreeRow({ row, isSelected, isExpanded, onToggle }: RowProps) {
  const [isRenaming, setRenaming] = useState(false);
  const { crowdId, icon, name, isMember, objectIds } = row;
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: its button has the focus
    <div
      role="treeitem"
      aria-selected={isSelected}
      aria-expanded={crowdId ? isExpanded : undefined}
      aria-level={isMember ? 2 : 1}
      className={styles.row}
      data-crowd-id={crowdId}
    >
      {crowdId && (
        <IconButton
          size="sm"
          label={`${isExpanded ? '收起' : '展开'} ${name}`}
          tabIndex={-1}
          onClick={onToggle}
        >
          <ChevronRight size={13} />
        </IconButton>
      )}
      {isRenaming ? (
        <RenameField
          name={name}
          aria-label="重命名"
          onRename={next => rename(row, next)}
          onClose={() => setRenaming(false)}
        />
      ) : (
        <button
          type="button"
          className={styles.name}
          title={`${name}（双击重命名）`}
          onClick={event => activateRow(row, { shift: event.shiftKey })}
          onDoubleClick={() => setRenaming(true)}
        >
          <ObjectRowIcon icon={icon} />
          <span>{name}</span>
          {crowdId && <small>{objectIds.length}</small>}
        </button>
      )}
      <FlagButtons row={row} />
    </div>
  );
}

const toggled = (list: readonly string[], id: string) =>
  list.includes(id) ? list.filter(other => other !== id) : [...list, id];

/** The list of everything in the scene. */
export function ObjectTree() {
  const [query, setQuery] = useState('');
  const [expandedCrowds, setExpandedCrowds] = useState<readonly string[]>([]);
  const tree = useRef<HTMLDivElement>(null);
  const objects = useDirectorStore(desk => desk.project.objects);
  const cameras = useDirectorStore(desk => desk.project.cameras);
  const selectedObjectIds = useDirectorStore(desk => desk.selectedObjectIds);
  const selectedObjectId = useDirectorStore(desk => desk.selectedObjectId);
  const selectedIds = selectionOf({ selectedObjectIds, selectedObjectId });
  const sections = useMemo(
    () => buildObjectTree(objects, cameras, { query, expandedCrowds }),
    [objects, cameras, query, expandedCrowds],
  );
  const rows = sections.flatMap(section => section.rows);

  function moveByKey(event: KeyboardEvent) {
    const buttons = [...(tree.current?.querySelectorAll<HTMLElement>(`.${styles.name}`) ?? [])];
    const place = document.activeElement ? buttons.indexOf(document.activeElement as HTMLElement) : -1;
    const row = rows[place];
    if (!row) return;
    const { crowdId } = row;
    const actions: Record<string, () => void> = {
      ArrowDown: () => buttons[place + 1]?.focus(),
      ArrowUp: () => buttons[place - 1]?.focus(),
      ArrowRight: () => {
        if (crowdId && !expandedCrowds.includes(crowdId)) setExpandedCrowds([...expandedCrowds, crowdId]);
      },
      ArrowLeft: () => {
        if (crowdId) setExpandedCrowds(expandedCrowds.filter(id => id !== crowdId));
      },
      Enter: () => activateRow(row),
      ' ': () => activateRow(row),
    };
    const act = actions[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  }

  const rowOf = (row: ObjectTreeRow): ReactNode => (
    <TreeRow
      key={row.id}
      row={row}
      isSelected={row.objectIds.every(id => selectedIds.includes(id))}
      isExpanded={row.crowdId !== undefined && expandedCrowds.includes(row.crowdId)}
      onToggle={() => row.crowdId && setExpandedCrowds(toggled(expandedCrowds, row.crowdId))}
    />
  );
  return (
    <>
      <SearchInput value={query} onChange={setQuery} placeholder="搜索对象" ariaLabel="搜索对象" size="sm" />
      <div
        ref={tree}
        role="tree"
        aria-label="场景对象"
        className={`cx-column ${styles.tree}`}
        onKeyDown={moveByKey}
      >
        {query && rows.length === 0 ? (
          <EmptyState size="sm" title="没有匹配的对象" />
        ) : (
          sections.map(({ key, heading, rows: own }) => (
            // biome-ignore lint/a11y/useSemanticElements: groups of a tree
            <div key={key} role="group" aria-label={heading}>
              <h4>{heading}</h4>
              {own.length === 0 ? <p className="cx-fine">暂无</p> : own.map(rowOf)}
            </div>
          ))
        )}
      </div>
    </>
  );
}
