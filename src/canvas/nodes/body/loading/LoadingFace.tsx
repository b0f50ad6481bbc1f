import { AudioLines, Image, Type, Video } from 'lucide-react';
import type { NodeView } from '../../registry/records';
import { mediaKindOf } from '../bodyRules';
import styles from './loading.module.css';
import { NodeLoadingCard } from './NodeLoadingCard';

const glyphs = { image: Image, video: Video, audio: AudioLines, text: Type };

/** A node while something is being made for it. */
export function LoadingFace({ node: { id, data, lodActive } }: { node: NodeView }) {
  const type = data.mode === 'TEXT' ? 'text' : mediaKindOf(data);
  if (lodActive) {
    const Glyph = glyphs[type];
    return (
      <div className={styles.still}>
        <Glyph size={48} aria-hidden />
      </div>
    );
  }
  return (
    <NodeLoadingCard
      progressNodeId={id}
      type={type}
      startedAt={data.loadingStartedAt}
      importProgress={data.importProgress}
      loadingLabel={data.remoteGenerating ? '正在另一台设备上生成' : data.loadingLabel}
    />
  );
}
