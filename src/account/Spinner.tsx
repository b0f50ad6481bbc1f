import styles from './spinner.module.css';

/** For a place whose content is still on its way. */
export function Spinner({ label = '加载中' }: { label?: string }) {
  return <span className={styles.spinner} role="status" aria-label={label} />;
}
