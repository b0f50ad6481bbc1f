import type { ComponentProps, ReactNode, Ref } from 'react';
import { classNames } from '@/kit/classNames';
import styles from './panelView.module.css';

/** Other attributes, such as drop handlers, go to the root. */
export interface PanelViewProps extends Omit<ComponentProps<'div'>, 'title'> {
  title?: ReactNode;
  actions?: ReactNode;
  hideHeader?: boolean;
  contentClassName?: string;
  scrollClassName?: string;
  scrollRef?: Ref<HTMLDivElement>;
}

/** A panel's header over its scrolling content, which has 8 px around it and is at least as high as the panel. */
export function PanelView({
  title,
  actions,
  hideHeader = false,
  children,
  className,
  contentClassName,
  scrollClassName,
  scrollRef,
  onScroll,
  ...root
}: PanelViewProps) {
  return (
    <div {...root} className={classNames(styles.panel, className)}>
      {!hideHeader && (
        <header className={styles.header}>
          {title && <div className={styles.title}>{title}</div>}
          {actions && <div className={styles.actions}>{actions}</div>}
        </header>
      )}
      <div ref={scrollRef} className={classNames(styles.scroll, scrollClassName)} onScroll={onScroll}>
        <div className={classNames(styles.content, contentClassName)}>{children}</div>
      </div>
    </div>
  );
}
