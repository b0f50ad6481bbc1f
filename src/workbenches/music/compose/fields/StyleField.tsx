import { Plus } from 'lucide-react';
import { useState } from 'react';
import { characterCount, firstCharacters } from '@/common/characters';
import { Chip } from '@/kit/controls/Chip';
import { limitedText } from '@/kit/controls/limitedText';
import { CharCounter } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { useFlash } from '@/kit/useFlash';
import { draftLimits } from '../draft/songDraft';
import { FieldUndoButton } from './FieldUndoButton';
import { FormSection } from './FormSection';
import styles from './fields.module.css';
import type { SongForm } from './songForm';
import { addStyleTag, styleTags } from './suggestions';

export function StyleField({ draft: { style }, patch, histories }: SongForm) {
  const [chosen, setChosen] = useState<string>();
  const [isFresh, flash] = useFlash(400);
  const setStyle = (text: string) => patch({ style: text });

  function choose(tag: string) {
    const next = addStyleTag(style, tag);
    if (next === undefined) return toast.info('该风格已在描述中');
    setStyle(firstCharacters(next, draftLimits.style));
    setChosen(tag);
    flash();
  }

  return (
    <FormSection
      label="歌曲风格"
      hint="可选"
      extra={
        <>
          <FieldUndoButton label="歌曲风格" name="style" history={histories.style} />
          <CharCounter count={characterCount(style)} max={draftLimits.style} />
        </>
      }
      trailing={
        <div className={styles.chips}>
          {styleTags.map(tag => (
            <Chip key={tag} selected={isFresh && tag === chosen} onSelect={() => choose(tag)}>
              <Plus size={12} aria-hidden />
              {tag}
            </Chip>
          ))}
        </div>
      }
    >
      <TextField
        aria-label="歌曲风格"
        data-song-field="style"
        placeholder="风格、情绪、乐器，例如：国风、古筝、温柔女声"
        value={style}
        onChange={setStyle}
        {...limitedText(style, draftLimits.style, setStyle)}
      />
    </FormSection>
  );
}
