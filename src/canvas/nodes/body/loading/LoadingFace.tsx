import { AudioLines, Image, Type, Video } from 'lucide-react';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import type { NodeView } from '../../registry/records';
import { mediaKindOf, previousPictureOf } from '../bodyRules';
import { GatedImage } from '../pictures/GatedImage';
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
  const previous = previousPictureOf(data);
  return (
    <>
      <NodeLoadingCard
        progressNodeId={id}
        type={type}
        startedAt={data.loadingStartedAt}
        importProgress={data.importProgress}
        importWord={data.importKind === 'transcode' ? '转码' : undefined}
        loadingLabel={data.remoteGenerating ? '正在另一台设备上生成' : data.loadingLabel}
      />
      {/* Until its successor is there, the old picture stays in sight. */}
      {previous && <GatedImage src={toDisplayMediaUrl(previous)} className={styles.previous} />}
    </>
  );
}
