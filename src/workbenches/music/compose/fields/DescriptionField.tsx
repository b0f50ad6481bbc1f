import { Shuffle } from 'lucide-react';
import { useRef } from 'react';
import { characterCount, firstCharacters } from '@/common/characters';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { limitedText } from '@/kit/controls/limitedText';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { polishPrompt } from '../../jobs/songTexts';
import { draftLimits } from '../draft/songDraft';
import { AiTextAction } from './AiTextAction';
import { FieldUndoButton } from './FieldUndoButton';
import { FormSection } from './FormSection';
import styles from './fields.module.css';
import { Note } from './Note';
import type { SongForm } from './songForm';
import { pickInspiration, songExamples } from './suggestions';

interface DescriptionFieldProps extends SongForm {
  isOptional?: boolean;
  /** In characters. */
  max?: number;
  note?: string;
}

export function DescriptionField(props: DescriptionFieldProps) {
  const { draft, patch, errors, histories, writing, isOptional, max = draftLimits.prompt, note } = props;
  const { prompt } = draft;
  const field = useRef<HTMLTextAreaElement>(null);
  const setPrompt = (text: string) => patch({ prompt: text });
  return (
    <FormSection
      label="音乐描述"
      required={!isOptional}
      error={errors.desc}
      trailing={
        <div className={styles.chips}>
          试试：
          {songExamples.map(({ name, ...example }) => (
            <Chip key={name} onSelect={() => patch(example)}>
              {name}
            </Chip>
          ))}
        </div>
      }
    >
      <div
        className={styles.frame}
        onPointerDown={event => {
          if (event.target instanceof Element && event.target.closest('button, textarea')) return;
          event.preventDefault();
          field.current?.focus();
        }}
      >
        <TextArea
          ref={field}
          rows={4}
          autoFocus={!prompt}
          aria-label="音乐描述"
          aria-invalid={errors.desc ? true : undefined}
          data-song-field="prompt"
          placeholder="描述音乐的场景、情绪与画面，例如：雨后的江南古镇，琵琶与笛声婉转悠远"
          value={prompt}
          onChange={setPrompt}
          {...limitedText(prompt, max, setPrompt)}
        />
        <footer>
          <Button
            size="sm"
            variant="ghost"
            iconLeft={<Shuffle />}
            onClick={() => setPrompt(pickInspiration(prompt))}
          >
            随机灵感
          </Button>
          <AiTextAction
            use="songDescription"
            label="优化提示词"
            actionLabel="开始优化"
            modelLabel="优化提示词用的文本模型"
            input={prompt}
            emptyMessage="请先填写音乐描述再优化"
            failureLabel="优化提示词失败"
            successMessage="已优化提示词"
            ask={(modelId, order) => polishPrompt(modelId, prompt, order, max)}
            onResult={text =>
              histories.prompt.step('优化提示词', () => setPrompt(firstCharacters(text, max)))
            }
            writing={writing}
          />
          <FieldUndoButton label="音乐描述" name="prompt" history={histories.prompt} />
          <CharCounter count={characterCount(prompt)} max={max} />
        </footer>
      </div>
      {note && <Note>{note}</Note>}
    </FormSection>
  );
}
