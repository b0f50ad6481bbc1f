import { useEffect, useEffectEvent, useMemo, useRef } from 'react';
import type { MentionCanvasItem } from '@/canvas/view/mentions/records';
import type { MentionableAsset } from '@/generation/shots/records';
import { focusPromptAt } from '../prompt/editor/mirror';
import { PromptField } from '../prompt/field/PromptField';
import { tokenizeMentions } from '../prompt/text/tokens';
import { findShotMentionTrigger } from '../prompt/text/triggers';
import { useConsole } from '../store';
import styles from './storyboard.module.css';

/** The items that the texts of the shots can mention. */
export interface ShotMentions {
  assets: readonly MentionableAsset[];
  canvasItems: readonly MentionCanvasItem[];
}

interface StoryboardTextFieldProps extends ShotMentions {
  label: string;
  prompt: string;
  placeholder: string;
  singleLine?: boolean;
  /** The field takes the focus when it appears, with the caret after its text. */
  startsFocused?: boolean;
  onChange(text: string): void;
}

export function StoryboardTextField({
  assets,
  canvasItems,
  startsFocused,
  ...field
}: StoryboardTextFieldProps) {
  const inputRef = useRef<HTMLTextAreaElement>(null);
  const appear = useEffectEvent(() => {
    if (!startsFocused) return;
    focusPromptAt(inputRef.current, field.prompt.length);
    inputRef.current?.closest('section')?.scrollIntoView({ block: 'nearest' });
  });
  useEffect(() => appear(), []);
  const known = useConsole(state => state.mentionedAssets);
  const tokens = useMemo(
    () =>
      tokenizeMentions(field.prompt, 0, {
        mentionableAssets: assets,
        canvasMentionItems: canvasItems,
        mentionedAssets: known,
      }),
    [field.prompt, assets, canvasItems, known],
  );
  return (
    <div className={styles.field} data-single-line={field.singleLine || undefined}>
      <span className={styles.caption}>{field.label}</span>
      <PromptField
        {...field}
        inputRef={inputRef}
        marks="prompt"
        tokens={tokens}
        mentions={{ assets, canvasItems, findTrigger: findShotMentionTrigger }}
      />
    </div>
  );
}
