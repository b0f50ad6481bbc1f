import type { CSSProperties, KeyboardEvent, ReactNode } from 'react';
import { RenameField } from '@/kit/controls/RenameField';
import styles from './item.module.css';
import type { ProjectItemProps } from './itemProps';

/** As many characters as fit on a card. */
export const longestProjectName = 24;

const isOwnControl = (target: EventTarget) =>
  target instanceof Element && target.closest('button, input') !== null;

/** The ground that a card and a row stand on. A press anywhere opens the project, except on what has a use of its own. */
export function ProjectItem({
  project: { id, name },
  isLeaving,
  enterAfter,
  handlers,
  className,
  children,
}: ProjectItemProps & { className: string | undefined; children: ReactNode }) {
  const isEntering = enterAfter !== undefined;
  const openByKey = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    handlers.onOpen(id);
  };
  return (
    <li
      className={`${styles.item} ${className}`}
      data-motion={isLeaving ? 'leave' : isEntering ? 'enter' : undefined}
      style={{ '--enter-after': isEntering ? `${enterAfter}ms` : undefined } as CSSProperties}
      aria-label={name}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it opens the project, as its first button does.
      tabIndex={0}
      onClick={event => !isOwnControl(event.target) && handlers.onOpen(id)}
      onKeyDown={openByKey}
    >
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
    <RenameField
      name={name}
      aria-label="项目名称"
      // A longer one, from elsewhere, can still be corrected.
      maxLength={Math.max(longestProjectName, name.length)}
      className={styles.nameField}
      onRename={wanted => handlers.onCommitRename(id, wanted)}
      onClose={handlers.onCancelRename}
    />
  );
}
