import { limitedText } from '@/kit/controls/limitedText';
import { TextField } from '@/kit/controls/TextField';
import { genTitle, plainTitle } from '../../jobs/songTexts';
import { draftLimits } from '../draft/songDraft';
import { AiTextAction } from './AiTextAction';
import { FieldUndoButton } from './FieldUndoButton';
import { FormSection } from './FormSection';
import type { SongForm } from './songForm';

export function TitleField({
  draft: { title, prompt },
  patch,
  histories,
  writing,
  placeholder,
}: SongForm & { placeholder: string }) {
  const setTitle = (text: string) => patch({ title: text });
  return (
    <FormSection
      label="歌名"
      hint="可选"
      extra={
        <>
          <FieldUndoButton label="歌名" name="title" history={histories.title} />
          <AiTextAction
            use="songTitle"
            label="AI 生成"
            actionLabel="开始生成"
            modelLabel="歌名生成用的文本模型"
            input={prompt}
            emptyMessage="请先填写音乐描述再生成歌名"
            failureLabel="生成歌名失败"
            successMessage="已生成歌名"
            ask={(modelId, order) => genTitle(modelId, prompt, order)}
            onResult={text => histories.title.step('生成歌名', () => setTitle(plainTitle(text)))}
            writing={writing}
          />
        </>
      }
    >
      <TextField
        aria-label="歌名"
        data-song-field="title"
        placeholder={placeholder}
        value={title}
        onChange={setTitle}
        {...limitedText(title, draftLimits.title, setTitle)}
      />
    </FormSection>
  );
}
