import { X } from 'lucide-react';
import styles from './thumb.module.css';

interface RemoveButtonProps {
  title: string;
  label?: string;
  onRemove: () => void;
}

/** The cross in a thumbnail's corner. */
export function RemoveButton({ title, label = '移出选中区', onRemove }: RemoveButtonProps) {
  return (
    <button type="button" className={styles.remove} title={title} aria-label={label} onClick={onRemove}>
      <X size={10} strokeWidth={3} />
    </button>
  );
}
