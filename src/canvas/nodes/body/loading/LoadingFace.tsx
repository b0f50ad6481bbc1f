import { AudioLines, Image, Type, Video } from 'lucide-react';
import { pictureOnItsWay } from '@/canvas/view/results/pendingNodes';
import { placeOfResult } from '@/generation/runner/nodeOrder';
import { useOrderNote } from '@/orders/notes';
import { useOpenProject } from '@/projects/open/openProject';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import type { NodeView } from '../../registry/records';
import { mediaKindOf, previousPictureOf } from '../bodyRules';
import { GatedImage } from '../pictures/GatedImage';
import styles from './loading.module.css';
import { NodeLoadingCard } from './NodeLoadingCard';

const glyphs = { image: Image, video: Video, audio: AudioLines, text: Type };

const importWords = { transcode: '转码', slice: '切分', derive: '保存' };

/** A node while something is being made for it. */
export function LoadingFace({ node: { id, data, lodActive }, step }: { node: NodeView; step?: string }) {
  const projectId = useOpenProject(state => state.project?.id);
  const [resultId = id] = Object.keys(data.generationTasks ?? {});
  const waitsFor = useOrderNote(placeOfResult(projectId, resultId));
  const shown = useDisplayMediaUrl(pictureOnItsWay(id) ?? previousPictureOf(data));
  const type = data.mode === 'TEXT' ? 'text' : mediaKindOf(data);
  if (lodActive) {
    const Glyph = glyphs[type];
    return (
      <div className={styles.still}>
        <Glyph aria-hidden />
      </div>
    );
  }
  return (
    <>
      <NodeLoadingCard
        progressNodeId={id}
        type={type}
        startedAt={data.loadingStartedAt}
        importProgress={data.importProgress}
        importWord={data.importKind && importWords[data.importKind]}
        loadingLabel={
          waitsFor ?? (data.remoteGenerating ? '正在另一台设备上生成' : (step ?? data.loadingLabel))
        }
      />
      {/* The previous picture stays in sight until the new one is there. */}
      {shown && <GatedImage src={shown} className={styles.previous} />}
    </>
  );
}
