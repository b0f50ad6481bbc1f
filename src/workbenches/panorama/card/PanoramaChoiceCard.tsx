import styles from './card.module.css';

interface PanoramaChoiceCardProps {
  title: string;
  description: string;
  accent?: boolean;
  onClick(): void;
}

/** A large button for a choice on a node. Pressing it doesn't drag the node. */
export const PanoramaChoiceCard = ({
  title,
  description,
  accent = false,
  onClick,
}: PanoramaChoiceCardProps) => (
  <button
    type="button"
    className={`cx-frame nodrag ${styles.choice}`}
    data-accent={accent || undefined}
    onClick={event => {
      event.stopPropagation();
      onClick();
    }}
  >
    <strong className="cx-title">{title}</strong>
    <span className="cx-note">{description}</span>
  </button>
);
