/*
 * Shows what the production has yielded so far, the film and its cover, with buttons that place
 * them on the canvas. The panel reads the whole state and passes plain URLs and sizes down. The
 * film's frame starts in the shape set in the parameters and takes the video's real shape once the
 * player has read its metadata.
 */
import { Clapperboard } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { useHoverPreview } from '@/canvas/nodes/players/useHoverPreview';
import { Badge } from '@/kit/status/Badge';
import { EmptyState } from '@/kit/status/EmptyState';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { PlaceButton } from '../canvasExport/PlaceButton';
import { isOutdated } from '../model/state';
import { FinalVideoPlayer } from './FinalVideoPlayer';
import { useKoubo, wholeKoubo } from './kouboState';
import styles from './workbench.module.css';

interface Shape {
  width: number;
  height: number;
}

/** A film in its own shape, or the empty frame that it will fill. */
export function FinalVideoFrame({
  videoUrl,
  fallbackRatio,
}: {
  videoUrl: string | undefined;
  fallbackRatio: Shape;
}) {
  // Undefined until the player reports a size, and also while there is no film.
  const [measured, setMeasured] = useState<Shape>();
  // A measured side of 0 counts as not measured, which keeps 0 / 0 out of the ratio. With
  // parameters of 1080 by 1920 the frame starts at 0.5625; a film measured at 1920 by 1080 turns
  // it to about 1.78.
  const { width, height } = measured?.width && measured.height ? measured : fallbackRatio;
  return (
    <div className={styles.film} style={{ '--ratio': width / height } as CSSProperties}>
      {videoUrl ? (
        <FinalVideoPlayer url={videoUrl} onMeasured={setMeasured} />
      ) : (
        <EmptyState
          size="sm"
          icon={<Clapperboard />}
          title="尚未生成成片"
          hint="按左边的顺序完成各步，成片会出现在这里。"
        />
      )}
    </div>
  );
}

/**
 * A component of its own, so that its hooks run only when there is an image to show.
 */
function Cover({ image }: { image: string }) {
  const { hoverProps, preview } = useHoverPreview(image, {
    trigger: 'click',
    placement: 'center',
    size: 720,
  });
  return (
    <>
      <h3>封面</h3>
      <img {...hoverProps} src={useDisplayMediaUrl(image)} alt="封面" className={styles.cover} />
      {preview}
    </>
  );
}

/** Shows the products so far, and the way onto the canvas. */
export function KouboResultPanel() {
  const koubo = useKoubo(wholeKoubo);
  const { stages, params } = koubo;
  const { final, cover } = stages;
  const { outputWidth: width, outputHeight: height } = params.final;
  const videoUrl = final.output?.videoUrl;
  const image = cover.output?.image;

  // The frame is keyed by the film's URL, so a new film drops the size measured for the last one
  // and starts from the parameters again. The film can't be placed while a new one is being made,
  // even though the old one is still shown.
  return (
    <aside className={styles.results}>
      <h3>
        上次合成的成片
        {isOutdated(koubo, 'final') && (
          <Badge tone="status" status="warn">
            待重新生成
          </Badge>
        )}
      </h3>
      <FinalVideoFrame key={videoUrl} videoUrl={videoUrl} fallbackRatio={{ width, height }} />
      {image && <Cover image={image} />}
      <footer>
        <PlaceButton product="final" disabled={!videoUrl || final.status === 'running'}>
          把成片送回画布
        </PlaceButton>
        <PlaceButton product="cover" variant="secondary" disabled={!image}>
          把封面送回画布
        </PlaceButton>
        <small className="cx-fine">导出将在画布上新建一个节点，可撤销。</small>
      </footer>
    </aside>
  );
}
