import { WandSparkles } from 'lucide-react';
import type { MusicRemix } from '../../model/musicWork';
import { remixModes } from '../../model/remixRules';
import { tempoLabel } from '../../model/tempoRules';
import styles from './drawer.module.css';

/** Which song a remix was made from, and how. */
export function RemixSourceLine({ remix }: { remix: MusicRemix }) {
  const tags = [
    remixModes.find(({ id }) => id === remix.mode)?.name,
    remix.keepVoice && '保留原音色',
    remix.tempo !== 'orig' && tempoLabel(remix.tempo),
  ].filter(Boolean);
  return (
    <div className={`cx-row cx-wrap ${styles.source}`}>
      <WandSparkles size={14} aria-hidden />
      改编自<strong>「{remix.sourceTitle}」</strong>
      {tags.map(tag => (
        <span key={String(tag)} className={styles.tag}>
          {tag}
        </span>
      ))}
    </div>
  );
}
