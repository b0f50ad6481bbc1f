import { Plus } from 'lucide-react';
import { classNames } from '@/kit/classNames';
import { Tooltip } from '@/kit/overlays/Tooltip';
import styles from './assetCard.module.css';

interface AddToTimelineButtonProps {
  onClick?: () => void;
  tooltipText?: string;
  className?: string;
}

/** Stands in the lower right corner of a card. Its click is no click on the card. */
export function AddToTimelineButton({ onClick, tooltipText, className }: AddToTimelineButtonProps) {
  return (
    <Tooltip content={tooltipText}>
      <button
        type="button"
        aria-label="添加到时间线"
        className={classNames(styles.add, className)}
        onClick={event => {
          event.preventDefault();
          event.stopPropagation();
          onClick?.();
        }}
      >
        <Plus size={14} strokeWidth={2.5} aria-hidden />
      </button>
    </Tooltip>
  );
}
