import styles from './backgrounds.module.css';

interface BlurPreviewProps {
  blur: { label: string; value: number };
  isSelected: boolean;
  onSelect(): void;
}

export function BlurPreview({ blur: { label }, isSelected, onSelect }: BlurPreviewProps) {
  return (
    <button
      type="button"
      aria-label={`选择${label}模糊`}
      aria-pressed={isSelected}
      className={styles.swatch}
      onClick={onSelect}
    >
      <span className={styles.pill}>{label}</span>
    </button>
  );
}
