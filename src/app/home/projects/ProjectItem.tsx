import type { CSSProperties, ReactNode } from 'react';
import { ProjectNameEditor } from '../../ProjectNameEditor';
import type { ProjectItemProps } from './itemProps';
import styles from './projects.module.css';

/** As many characters as fit on a card. */
export const longestProjectName = 24;

/**
 * The ground that a card and a row stand on. Its opener covers all of it, so that a click anywhere opens the project;
 * what else can be pressed lies above.
 */
export function ProjectItem({
  project: { id, name },
  isEditing,
  isLeaving,
  enterAfter,
  handlers,
  className,
  children,
}: ProjectItemProps & { className: string | undefined; children: ReactNode }) {
  const isEntering = enterAfter !== undefined;
  return (
    <li
      className={`${styles.item} ${className}`}
      data-motion={isLeaving ? 'leave' : isEntering ? 'enter' : undefined}
      style={{ '--enter-after': isEntering ? `${enterAfter}ms` : undefined } as CSSProperties}
    >
      {!isEditing && (
        <button
          type="button"
          className={styles.opener}
          aria-label={name}
          onClick={() => handlers.onOpen(id)}
        />
      )}
      {children}
    </li>
  );
}

/** The project's name, or the field in which the user changes it. */
export function ProjectItemName({ project: { id, name }, isEditing, handlers }: ProjectItemProps) {
  if (!isEditing) {
    return (
      <span className={styles.name} title={name}>
        {name}
      </span>
    );
  }
  return (
    <ProjectNameEditor
      name={name}
      maxLength={longestProjectName}
      className={styles.nameField}
      onCommit={wanted => handlers.onCommitRename(id, wanted)}
      onCancel={handlers.onCancelRename}
    />
  );
}
