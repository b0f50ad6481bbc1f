import type { MktTopic } from '../../records';
import styles from './cards.module.css';

const shownTopics = 3;

interface CardTopicsProps {
  tags?: readonly MktTopic[];
  /** Is given the topic's id as text. */
  onTagClick(id: string): void;
}

/** The first topics of a work. Those that everybody uses filter the list. */
export function CardTopics({ tags = [], onTagClick }: CardTopicsProps) {
  if (tags.length === 0) return null;
  return (
    <div className={styles.topics}>
      {tags.slice(0, shownTopics).map(({ id, name, status }) =>
        status === 'preset' ? (
          <button key={id} type="button" onClick={() => onTagClick(String(id))}>
            #{name}
          </button>
        ) : (
          <span key={id}>#{name}</span>
        ),
      )}
      {tags.length > shownTopics && <span>+{tags.length - shownTopics}</span>}
    </div>
  );
}
