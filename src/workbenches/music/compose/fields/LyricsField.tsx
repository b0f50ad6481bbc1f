import { useStore } from 'zustand';
import { limitedText } from '@/kit/controls/limitedText';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { toast } from '@/kit/dialogs/toast';
import { genLyrics, plainLyrics, polishLyrics } from '../../jobs/songTexts';
import { lyricsLength } from '../../model/engines';
import { AiTextAction } from './AiTextAction';
import { FieldUndoButton } from './FieldUndoButton';
import { FormSection } from './FormSection';
import styles from './fields.module.css';
import { Note } from './Note';
import type { SongForm } from './songForm';

interface LyricsFieldProps extends SongForm {
  /** In characters. */
  max: number;
  instrumental: boolean;
  /** The reference's words, while the remix keeps them. */
  kept?: string;
  /** Whether the model is given those words. Others hear them in the song, however many they are. */
  isKeptSent?: boolean;
  keptPlaceholder?: string;
}

export function LyricsField(props: LyricsFieldProps) {
  const { draft, patch, errors, histories, writing, max, instrumental, kept, isKeptSent, keptPlaceholder } =
    props;
  const uses = useStore(writing);
  const isKept = kept !== undefined;
  const shown = kept ?? draft.lyrics;
  const count = lyricsLength(shown);

  function write(lyrics: string) {
    patch({ lyrics, ...(isKept && { keepLyrics: false }) });
    if (isKept) toast.info('已取消「保留原歌词」，将按修改后的歌词改编');
  }

  return (
    <FormSection
      label="歌词"
      hint="可选"
      error={errors.lyrics}
      extra={
        <>
          {!instrumental && <FieldUndoButton label="歌词" name="lyrics" history={histories.lyrics} />}
          <AiTextAction
            use="songLyrics"
            label="AI 生成"
            actionLabel="开始生成"
            modelLabel="作词用的文本模型"
            input={draft.prompt}
            emptyMessage="请先填写音乐描述再生成歌词"
            failureLabel="生成歌词失败"
            successMessage="已生成歌词"
            disabled={instrumental || uses.includes('songLyricsPolish')}
            ask={(modelId, order) => genLyrics(modelId, draft.prompt, draft.style.trim(), order)}
            onResult={text => histories.lyrics.step('生成歌词', () => write(plainLyrics(text)))}
            writing={writing}
          />
          <AiTextAction
            use="songLyricsPolish"
            label="润色"
            actionLabel="开始润色"
            modelLabel="润色用的文本模型"
            input={shown}
            emptyMessage="请先填写歌词再润色"
            failureLabel="润色歌词失败"
            successMessage="已润色歌词"
            disabled={instrumental || uses.includes('songLyrics')}
            ask={(modelId, order) => polishLyrics(modelId, shown, order)}
            onResult={text => histories.lyrics.step('润色歌词', () => write(plainLyrics(text)))}
            writing={writing}
          />
        </>
      }
    >
      {instrumental ? (
        <Note>纯音乐不含人声演唱，无需填写歌词。</Note>
      ) : (
        <>
          <div className={styles.frame}>
            <TextArea
              rows={5}
              aria-label="歌词"
              aria-invalid={errors.lyrics ? true : undefined}
              data-song-field="lyrics"
              placeholder={
                (isKept && keptPlaceholder) || '可用 [主歌] [副歌] 等标记划分段落；留空则由 AI 作词'
              }
              value={shown}
              onChange={write}
              {...limitedText(shown, max, write)}
            />
            <footer>{(!isKept || isKeptSent) && <CharCounter count={count} max={max} />}</footer>
          </div>
          {isKept && (
            <Note>已勾选「保留原歌词」，歌词沿用参考音乐；修改歌词将自动取消勾选，按新歌词改编</Note>
          )}
          {isKeptSent && isKept && count > max && <Note>原歌词超出 {max} 字，将按上限截断</Note>}
        </>
      )}
    </FormSection>
  );
}
