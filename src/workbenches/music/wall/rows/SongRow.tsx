import type { KeyboardEvent, MouseEvent, ReactNode } from 'react';
import { classNames } from '@/kit/classNames';
import type { MusicWork } from '../../model/musicWork';
import type { MusicWorkbenchActions } from '../../state/musicWorkbench';
import styles from './rows.module.css';

export interface SongRowProps {
  song: MusicWork;
  actions: MusicWorkbenchActions;
  isSelected: boolean;
  /** Whether it is the player's song. */
  isOnAir: boolean;
  isPlaying: boolean;
}

interface FrameProps extends Pick<SongRowProps, 'song' | 'actions' | 'isSelected'> {
  label: string;
  className?: string;
  children: ReactNode;
}

/** A press on the row opens the song. Presses on its buttons don't, nor those in the menus that open from them. */
export function SongRow({ song, actions, isSelected, label, className, children }: FrameProps) {
  const open = () => actions.openDrawer(song.id);
  const openByClick = ({ target, currentTarget }: MouseEvent) => {
    const isInside = target instanceof Element && currentTarget.contains(target);
    if (isInside && !target.closest('button')) open();
  };
  const openByKey = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    open();
  };
  return (
    <article
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it opens by Enter, and holds buttons of its own.
      tabIndex={0}
      aria-label={label}
      data-selected={isSelected || undefined}
      className={classNames(styles.row, className)}
      onClick={openByClick}
      onKeyDown={openByKey}
    >
      {children}
    </article>
  );
}

export const Tag = ({ children, title }: { children: ReactNode; title?: string }) => (
  <span className={styles.tag} title={title}>
    {children}
  </span>
);
