import styles from './layersNode.module.css';

/** Shown in place of layers whose files are gone. */
export function LayerExpiredHint({ hint }: { hint: string }) {
  return (
    <div role="status" className={styles.strip} data-edge="bottom">
      图层已过期，无法编辑。{hint}
    </div>
  );
}
