import type { ReactNode } from 'react';
import { useDirectorStore } from '../store/director';
import { InspectorHost } from './inspector/InspectorHost';
import { leaveOtherFocus } from './leaveOtherFocus';
import styles from './shell.module.css';
import { ObjectTree } from './tree/ObjectTree';

/** The desk's layout: the viewport, with the scene's tree and the inspector over its edges. */
export function DirectorShell({ children }: { children: ReactNode }) {
  const isCollapsed = useDirectorStore(desk => desk.viewportPanelsCollapsed);
  return (
    <div className={styles.shell}>
      <section aria-label="3D视口" className="cx-fill" onPointerDownCapture={leaveOtherFocus}>
        {children}
      </section>
      <aside aria-label="场景" className={styles.left} hidden={isCollapsed}>
        <ObjectTree />
      </aside>
      <aside aria-label="属性" className={styles.right} hidden={isCollapsed}>
        <InspectorHost />
      </aside>
    </div>
  );
}
