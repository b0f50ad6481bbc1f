import { Timer } from 'lucide-react';
import { type Ref, useCallback, useRef } from 'react';
import { PromptRichEditor } from '@/console/prompt/editor/PromptRichEditor';
import type { PromptToken } from '@/console/prompt/text/tokens';
import { Button } from '@/kit/controls/Button';
import { CharCounter } from '@/kit/controls/TextArea';
import type { MentionMap } from './plainScript';
import { ScriptPreview } from './ScriptPreview';
import styles from './script.module.css';
import { type ScriptHandle, useScriptEditing } from './useScriptEditing';
import { type ScriptEditorVoice, VoiceOrb, VoiceTiles } from './VoiceTiles';

export interface ScriptEditorProps {
  ref?: Ref<ScriptHandle>;
  /** Text with hidden marks: `plainScript` makes of it what is counted and sent. */
  value: string;
  onChange(script: string): void;
  max: number;
  /** The length that the engine counts, where it isn't that of the text. */
  sentLength?(script: string): number;
  /** The text by which each chip counts. */
  mentions?: MentionMap;
  disabled?: boolean;
  placeholder?: string;
  /** The engine takes "[1:3]" as a time span: it shows as a chip, and a button puts one in. */
  timeSpans?: boolean;
  /** Called for an at sign, and by the button behind the voices. */
  onOpenVoicePicker?(): void;
  pickedVoices?: readonly ScriptEditorVoice[];
  activeVoiceId?: string;
  onActivate?(voiceId: string): void;
  /** Without this function the voices can't be removed. */
  onRemoveVoice?(voiceId: string): void;
  /** The user has taken the last chip of that voice out of the text. Writing something over it is no removal. */
  onChipRemoved?(voiceId: string): void;
  /** The stretch of the script that is selected, marks included. */
  onSelect?(selected: string): void;
}

const noVoices: readonly ScriptEditorVoice[] = [];
const labelOf = (token: PromptToken) => token.mentionName ?? '';

/** Where a script is written: plain text, in which cited voices and time spans are chips. */
export function ScriptEditor(props: ScriptEditorProps) {
  const { value, max, disabled = false, timeSpans = false, pickedVoices = noVoices } = props;
  const boxRef = useRef<HTMLDivElement>(null);
  const inputRef = useRef<HTMLTextAreaElement>(null);
  const { tokens, count, insertWhole, handlers } = useScriptEditing(props, boxRef, inputRef);

  // A new function would draw every chip anew with every key.
  const renderFace = useCallback(
    ({ mentionAssetId = '' }: PromptToken) => (
      <VoiceOrb id={mentionAssetId} avatar={pickedVoices.find(({ id }) => id === mentionAssetId)?.avatar} />
    ),
    [pickedVoices],
  );

  function insertTimeSpan() {
    if (!insertWhole('[:]')) return;
    // The chip is drawn with the script that has it.
    requestAnimationFrame(() => boxRef.current?.querySelector<HTMLElement>('[data-start=""] input')?.focus());
  }

  return (
    <div ref={boxRef} className={styles.editor} data-disabled={disabled || undefined}>
      <ScriptPreview />
      <VoiceTiles {...props} voices={pickedVoices} disabled={disabled} />
      <PromptRichEditor
        {...handlers}
        prompt={value}
        tokens={tokens}
        inputRef={inputRef}
        label="配音文案"
        placeholder={props.placeholder}
        readOnly={disabled}
        reportsLate
        marks="script"
        className={styles.text}
        contentClassName={styles.content}
        getMentionLabel={labelOf}
        renderMentionPreview={renderFace}
      />
      <footer className={styles.foot}>
        {timeSpans && (
          <Button variant="ghost" size="sm" disabled={disabled} iconLeft={<Timer />} onClick={insertTimeSpan}>
            插入时间戳
          </Button>
        )}
        <CharCounter count={props.sentLength?.(value) ?? count} max={max} />
      </footer>
    </div>
  );
}
