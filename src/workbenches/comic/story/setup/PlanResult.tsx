import { Chip } from '@/kit/controls/Chip';
import { useScopedComic } from '../../editor/comicState';
import styles from './setup.module.css';

const noTags: string[] = [];

/** Shows the plan's outline, tags and characters. */
export function PlanResult() {
  const outline = useScopedComic(({ meta }) => meta.outline);
  const tags = useScopedComic(({ meta }) => meta.tags ?? noTags);
  const storyType = useScopedComic(({ meta }) => meta.storyType);
  const emotion = useScopedComic(({ meta }) => meta.emotion);
  const characters = useScopedComic(comic => comic.characters);
  if (!outline?.trim() && characters.length === 0) return null;
  const words = [...new Set([storyType, emotion, ...tags])].filter(word => word !== undefined);
  return (
    <section className={styles.result}>
      <h3>故事大纲</h3>
      {outline && <p>{outline}</p>}
      {words.length > 0 && (
        <div>
          {words.map(word => (
            <Chip key={word}>{word}</Chip>
          ))}
        </div>
      )}
      {characters.length > 0 && <p>角色：{[...new Set(characters.map(({ name }) => name))].join('、')}</p>}
    </section>
  );
}
