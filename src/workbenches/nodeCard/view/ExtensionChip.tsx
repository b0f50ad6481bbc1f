import { X } from 'lucide-react';
import chips from '@/console/prompt/editor/chips.module.css';
import { MediaFace } from '@/console/references/strip/MediaFace';
import type { NodeClip } from '@/generation/plan/nodeSources';
import { extensionHint } from '../../filmTools/extend/extendClip';
import styles from './card.module.css';

interface ExtensionChipProps {
  clip: NodeClip;
  onClear(): void;
}

/**
 * The chip at the beginning of the prompt that names the continued film. Under the pointer its picture turns into a
 * cross.
 */
export function ExtensionChip({ clip, onClear }: ExtensionChipProps) {
  const { url = clip.source, sourceName, range = { start: 0, end: 0 } } = clip;
  return (
    <span className={chips.chip} data-look="capsule">
      <button
        type="button"
        className={styles.clipFace}
        title="移除该提示标签"
        aria-label="移除该提示标签"
        onMouseDown={event => event.preventDefault()}
        onClick={onClear}
      >
        <MediaFace item={{ kind: 'video', url, previewUrl: url }} />
        <X size={12} />
      </button>
      <span className={styles.clipHint}>{extensionHint(sourceName, range)}：</span>
    </span>
  );
}
