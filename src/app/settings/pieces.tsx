/*
 * Two layout parts shared by the settings pages: a section with an optional heading, and a note
 * paragraph with an optional link.
 */
import type { ReactNode } from 'react';
import styles from './settings.module.css';

/** One topic of a settings page. */
export function Section({ title, children }: { title?: ReactNode; children: ReactNode }) {
  return (
    <section className={styles.section}>
      {title && <h3 className={`cx-row ${styles.heading}`}>{title}</h3>}
      {children}
    </section>
  );
}

/**
 * The link follows the children within the same paragraph and opens in a new tab.
 */
export function Note({ link, children }: { link?: { text: string; href: string }; children: ReactNode }) {
  return (
    <p className={styles.note}>
      {children}
      {link && (
        <a href={link.href} target="_blank" rel="noreferrer">
          {link.text}
        </a>
      )}
    </p>
  );
}
