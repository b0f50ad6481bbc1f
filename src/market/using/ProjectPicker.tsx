/*
 * Lets the user point at one of their own projects or type a name for a new one. The choice itself
 * lives in the parent and comes back through `value`; only the search text is kept here.
 * `onChange` is given a whole new value each time, so a chosen project and a new name replace each
 * other.
 */
import { Check, Plus, X } from 'lucide-react';
import { useState } from 'react';
import { containsQuery } from '@/common/texts';
import { IconButton } from '@/kit/controls/IconButton';
import { SearchInput } from '@/kit/controls/SearchInput';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { EmptyState } from '@/kit/status/EmptyState';
import { useListReading, useOwnProjects } from '@/projects/lists/projectLists';
import type { PlazaTarget } from '../plaza/plazaTarget';
import styles from './using.module.css';

export type ProjectChoice = Exclude<PlazaTarget, { kind: 'current' }>;

interface ProjectPickerProps {
  /**
   * Undefined while nothing is chosen, and again once naming a new project is cancelled.
   */
  value: ProjectChoice | undefined;
  onChange(value: ProjectChoice | undefined): void;
}

/** A project to fill something into, or the name of a new one. */
export function ProjectPicker({ value, onChange }: ProjectPickerProps) {
  const [query, setQuery] = useState('');
  const { projects } = useOwnProjects();
  // Tells an empty list that has been read from one that hasn't, so that the user isn't told too
  // early that there are no projects.
  const isRead = useListReading() === 'read';
  // Filters what is shown, not what is chosen: a chosen project stays in `value` even when the
  // search hides its row.
  const found = projects.filter(({ name }) => containsQuery([name], query));
  return (
    <div className={styles.picker}>
      <SearchInput value={query} onChange={setQuery} placeholder="搜索项目…" />
      {value?.kind === 'new' ? (
        <div className={styles.newProject}>
          <TextField
            autoFocus
            aria-label="新项目名称"
            placeholder="新项目名称"
            maxLength={24}
            value={value.name}
            onChange={name => onChange({ kind: 'new', name })}
            onKeyDown={event => {
              // Escape during text composition belongs to the input method, so it must not discard
              // the name.
              if (event.key !== 'Escape' || isComposingKey(event)) return;
              // Keeps Escape from handlers further out, such as one that would close a surrounding
              // dialog.
              event.stopPropagation();
              onChange(undefined);
            }}
          />
          <IconButton label="取消新建" onClick={() => onChange(undefined)}>
            <X size={16} />
          </IconButton>
        </div>
      ) : (
        <button type="button" className={styles.create} onClick={() => onChange({ kind: 'new', name: '' })}>
          <Plus size={14} />
          新建项目
        </button>
      )}
      {found.length === 0 ? (
        <EmptyState
          size="sm"
          title={projects.length > 0 ? '没有匹配的项目' : isRead ? '还没有任何项目' : '项目列表还没读取到'}
          hint={projects.length === 0 && '新建一个，内容会直接填进去并打开'}
        />
      ) : (
        <div role="radiogroup" aria-label="目标项目" className={styles.projects}>
          {found.map(({ id, name, nodeCount }) => {
            const isChosen = value?.kind === 'project' && value.projectId === id;
            return (
              // biome-ignore lint/a11y/useSemanticElements: the row is the control.
              <button
                key={id}
                type="button"
                role="radio"
                aria-checked={isChosen}
                className={styles.project}
                onClick={() => onChange({ kind: 'project', projectId: id })}
              >
                <span className="cx-grow cx-cut" title={name}>
                  {name}
                </span>
                <small>{nodeCount} 节点</small>
                {isChosen && <Check size={14} />}
              </button>
            );
          })}
        </div>
      )}
    </div>
  );
}
