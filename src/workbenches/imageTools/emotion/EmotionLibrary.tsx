import { Plus } from 'lucide-react';
import { useState } from 'react';
import { classNames } from '@/kit/classNames';
import { toast } from '@/kit/dialogs/toast';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { emotionFrameStyle } from './atlas';
import { EmotionAddForm } from './EmotionAddForm';
import styles from './emotion.module.css';
import { curatedKeys, expressions } from './expressions';
import type { EmotionLibraryEntry } from './library';

interface EmotionLibraryProps {
  entries: readonly EmotionLibraryEntry[];
  selectedId: string | undefined;
  onCurated(expression: (typeof expressions)[number]): void;
  onEntry(entry: EmotionLibraryEntry): void;
}

const curated = curatedKeys.flatMap(key => expressions.find(expression => expression.key === key) ?? []);

/** The most wanted expressions, and the user's own. */
export function EmotionLibrary({ entries, selectedId, onCurated, onEntry }: EmotionLibraryProps) {
  const [isAdding, setAdding] = useState(false);
  function finish(entry: EmotionLibraryEntry) {
    setAdding(false);
    toast.success('表情已保存到资产库');
    onEntry(entry);
  }
  if (isAdding) return <EmotionAddForm onCancel={() => setAdding(false)} onSaved={finish} />;
  return (
    <section className={styles.library} aria-label="表情库">
      {curated.map(expression => (
        <button
          key={expression.key}
          type="button"
          title={expression.text}
          aria-pressed={expression.key === selectedId}
          onClick={() => onCurated(expression)}
        >
          <i className={styles.picture} style={emotionFrameStyle(expression)} />
          {expression.label}
        </button>
      ))}
      {entries.map(entry => (
        <button
          key={entry.id}
          type="button"
          title={entry.text}
          aria-pressed={entry.id === selectedId}
          onClick={() => onEntry(entry)}
        >
          <EntryPicture url={entry.url} />
          {entry.label}
        </button>
      ))}
      <button type="button" onClick={() => setAdding(true)}>
        <i className={classNames(styles.picture, styles.add)}>
          <Plus size={16} />
        </i>
        添加表情
      </button>
    </section>
  );
}

function EntryPicture({ url }: { url: string }) {
  const small = useSmallPicture(url);
  return <i className={styles.picture} style={{ backgroundImage: small && `url("${small}")` }} />;
}
