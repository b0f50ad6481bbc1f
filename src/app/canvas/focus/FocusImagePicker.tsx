import { ChevronLeft, ChevronRight } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import styles from './focus.module.css';
import type { FocusReferenceImage } from './focusMode';

interface FocusImagePickerProps {
  images: FocusReferenceImage[];
  currentIndex: number;
  onSelect(index: number): void;
}

export function FocusImagePicker({ images, currentIndex, onSelect }: FocusImagePickerProps) {
  const stepBy = (step: number) => () => onSelect((currentIndex + step + images.length) % images.length);
  return (
    <div className={`cx-panel ${styles.picker}`}>
      <IconButton label="上一个" onClick={stepBy(-1)}>
        <ChevronLeft />
      </IconButton>
      {images.map((image, index) => (
        <FocusImageThumb
          key={index}
          image={image}
          index={index}
          isActive={index === currentIndex}
          onSelect={onSelect}
        />
      ))}
      <IconButton label="下一个" onClick={stepBy(1)}>
        <ChevronRight />
      </IconButton>
      {currentIndex + 1}/{images.length}
    </div>
  );
}

interface FocusImageThumbProps {
  image: FocusReferenceImage;
  index: number;
  isActive: boolean;
  onSelect(index: number): void;
}

function FocusImageThumb({
  image: { imageUrl, displayName },
  index,
  isActive,
  onSelect,
}: FocusImageThumbProps) {
  const small = useDownscaledImage(imageUrl, 192);
  return (
    <button type="button" className={styles.thumb} aria-pressed={isActive} onClick={() => onSelect(index)}>
      <span className={styles.face}>
        {small ? <img src={small.url} alt={displayName || `参考图${index + 1}`} /> : '图'}
      </span>
      {displayName && <span className="cx-cut">{displayName}</span>}
    </button>
  );
}
