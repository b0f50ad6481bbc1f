import type { ReactNode } from 'react';
import { SectionHeader } from '../../ui/Section';
import styles from './properties.module.css';

/** The bar at the top of a tab, with its buttons. */
export function TabHeader({ title, children }: { title: ReactNode; children?: ReactNode }) {
  return (
    <SectionHeader className={styles.header} trailing={children}>
      {title}
    </SectionHeader>
  );
}
