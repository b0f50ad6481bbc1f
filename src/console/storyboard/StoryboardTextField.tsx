import { useMemo } from 'react';
import type { MentionCanvasItem } from '@/canvas/view/mentions/records';
import type { MentionableAsset } from '@/generation/shots/records';
import { PromptField } from '../prompt/field/PromptField';
import { tokenizeMentions } from '../prompt/text/tokens';
import { findShotMentionTrigger } from '../prompt/text/triggers';
import styles from './storyboard.module.css';

/** What the texts of the shots can mention. */
export interface ShotMentions {
  assets: readonly MentionableAsset[];
  canvasItems: readonly MentionCanvasItem[];
}

interface StoryboardTextFieldProps extends ShotMentions {
  label: string;
  prompt: string;
  placeholder: string;
  singleLine?: boolean;
  onChange(text: string): void;
}

export function StoryboardTextField({ assets, canvasItems, ...field }: StoryboardTextFieldProps) {
  const tokens = useMemo(
    () =>
      tokenizeMentions(field.prompt, 0, {
        assetMentionsEnabled: true,
        mentionableAssets: assets,
        canvasMentionItems: canvasItems,
        mentionedAssets: [],
      }),
    [field.prompt, assets, canvasItems],
  );
  return (
    <div className={styles.field} data-single-line={field.singleLine || undefined}>
      <span className={styles.caption}>{field.label}</span>
      <PromptField
        {...field}
        tokens={tokens}
        mentions={{ assets, canvasItems, findTrigger: findShotMentionTrigger }}
      />
    </div>
  );
}
