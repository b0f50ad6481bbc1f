/*
 * Draws the body of a panorama node as a loading face, an error, an empty card with choices, or
 * the picture with its badges and actions. The checks run in that order, and an error fills the
 * body only when there is no picture; otherwise a failed rerun is reported on top of the picture.
 * Buttons change no data themselves: they send window events with the node id, to which the
 * overlays and the scene handling registered in entry.ts respond. Read-only canvases lose the
 * buttons that generate, but keep those that look around.
 */
import { Eye, Globe, RefreshCw, WandSparkles } from 'lucide-react';
import { useIsReadonly, useOpenGraphValue } from '@/canvas/model/hooks';
import { panoramaRequest } from '@/canvas/model/hub/panoramaRequest';
import { openDocument } from '@/canvas/model/openDocument';
import { rerunFailureOf } from '@/canvas/model/previousResult';
import { LoadingFace } from '@/canvas/nodes/body/loading/LoadingFace';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { Notice, RerunFailure } from '@/canvas/nodes/body/placeholders';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { ErrorOverlay } from '@/canvas/nodes/run/ErrorOverlay';
import { trimmedText } from '@/common/texts';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { ownPanorama, type PanoramaMode, panoramaModeOf } from '../records';
import '../events';
import styles from './card.module.css';
import { PanoramaChoiceCard } from './PanoramaChoiceCard';

const emptyTitle = '720 全景节点';

/**
 * Shared by the choices on the empty card, the button beside an error and the one on a finished
 * picture; they differ only in the mode that they pass.
 */
const generate = (nodeId: string, mode: PanoramaMode) =>
  sendWindowEvent('orvex_open_panorama_generation', { nodeId, mode });

/** The body of a node without its own panorama. It can show one from a connected node. */
function EmptyPanorama({ id, isReadonly }: { id: string; isReadonly: boolean }) {
  // Makes the same lookup as the viewer overlay in entry.ts, also with nothing but the node id, so
  // the button for looking around appears only if that lookup yields a source.
  const upstream = useOpenGraphValue(() => panoramaRequest({ nodeId: id }, openDocument)?.source);
  return (
    <div className={styles.empty}>
      <p className="cx-row cx-second">
        <Globe size={16} aria-hidden />
        {emptyTitle}
      </p>
      {!isReadonly && (
        <>
          <PanoramaChoiceCard
            accent
            title="生成 VE720 全景"
            description="四周连续的环视空间"
            onClick={() => generate(id, 've720')}
          />
          <PanoramaChoiceCard
            title="生成长图全景"
            description="横向长卷，可提取多个视角"
            onClick={() => generate(id, 'long-strip')}
          />
        </>
      )}
      {upstream && (
        <Button
          size="sm"
          variant="secondary"
          className="nodrag"
          iconLeft={<Eye />}
          onClick={() => sendWindowEvent('orvex_open_panorama_viewer', { nodeId: id })}
        >
          环视上游图片
        </Button>
      )}
    </div>
  );
}

/** The body of a panorama node. */
export function PanoramaNode({ node }: { node: NodeView }) {
  // With lodActive the body is reduced: buttons, badges and notices are left out.
  const { id, data, lodActive } = node;
  const isReadonly = useIsReadonly();
  // A new picture is shown already while it is still being measured.
  const source = ownPanorama(data) || trimmedText(data.image);
  // The small pictures come first and the panorama itself is the last resort. An empty result
  // becomes undefined. This hook has to stay above the early returns below, since React needs the
  // same hooks in the same order on each render.
  const cover = useDisplayMediaUrl(
    trimmedText(data.thumbnail) || trimmedText(data.panoramaCover) || source || undefined,
  );
  // Loading wins over a picture that the data may already hold.
  if (data.status === 'loading') return <LoadingFace node={node} />;
  // A node without a stored mode counts as 've720', which decides its badge, the 2:1 notice and
  // the mode the panel opens in.
  const mode = panoramaModeOf(data.panoramaMode);
  // With a source, the same errorMessage does not lead here, so the picture stays visible.
  if (!source && data.errorMessage) {
    return (
      <>
        <ErrorOverlay node={node} showOverContent />
        {!lodActive && !isReadonly && (
          <Button
            size="sm"
            variant="ghost"
            className={`nodrag ${styles.edit}`}
            iconLeft={<WandSparkles />}
            onClick={() => generate(id, mode)}
          >
            修改提示词
          </Button>
        )}
      </>
    );
  }
  // Returning before EmptyPanorama also spares its lookup in the graph.
  if (!source && lodActive) return <Notice Icon={Globe} title={emptyTitle} />;
  if (!source) return <EmptyPanorama id={id} isReadonly={isReadonly} />;
  // Passes the panorama itself, not the cover, which may be just a thumbnail.
  const look = () => sendWindowEvent('orvex_open_panorama_viewer', { nodeId: id, source });
  // Both the prompt and the model must be recorded before the picture can be made again. A node
  // with originalPrompt '湖' but no apiModel gets no 重绘 button.
  const isGenerated = Boolean(data.originalPrompt && data.apiModel);
  return (
    <div className={styles.panorama}>
      {cover && <GatedImage src={cover} className={styles.cover} />}
      {!lodActive && (
        <>
          <span className={styles.badge}>{mode === 'long-strip' ? '长图全景' : '720° 全景'}</span>
          {data.panoramaStatus === 'invalid' && <span className={styles.notice}>图片无法打开</span>}
          {mode === 've720' && data.panoramaNeedsReview === true && (
            <span className={styles.notice} title="环视时上下可能变形，接缝可能可见">
              不是 2:1 全景图
            </span>
          )}
          {rerunFailureOf(data) && (
            <div className={styles.failure}>
              <RerunFailure nodeId={id} data={data} />
            </div>
          )}
          <div className={`nodrag ${styles.actions}`}>
            <Button size="sm" iconLeft={<Eye />} onClick={look}>
              环视
            </Button>
            {!isReadonly && (
              <Button
                size="sm"
                variant="secondary"
                iconLeft={<WandSparkles />}
                onClick={() => generate(id, mode)}
              >
                生成
              </Button>
            )}
            {!isReadonly && isGenerated && (
              <Button
                size="sm"
                variant="secondary"
                iconLeft={<RefreshCw />}
                title="用同样的设置再生成一张，放在旁边"
                onClick={() => sendWindowEvent('orvex_regenerate_panorama', { sourceNodeId: id })}
              >
                重绘
              </Button>
            )}
          </div>
        </>
      )}
    </div>
  );
}
