import { Pause, Play } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { together } from '@/common/together';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Modal } from '@/kit/overlays/Modal';
import { useEditor } from '../../../core/hooks/useEditor';
import type { AudibleElement } from '../../../model/elements';
import type { MediaAsset } from '../../../model/media';
import { type MediaTime, mediaTimeToSeconds } from '../../../model/time';
import { formatTimecode } from '../../../model/timecode';
import { everyFrame } from '../../../preview/everyFrame';
import { useTimelineView } from '../../view/viewContext';
import { SourceRangeStrip } from './SourceRangeStrip';
import styles from './sourceRange.module.css';
import { buildSourceRangePatch, computeSourceRangeWindow } from './sourceRangeWindow';

/** Plays these seconds over and over. Answers how to stop. */
function loop(video: HTMLVideoElement, from: number, to: number, onRefused: () => void): () => void {
  // "timeupdate" would show up to a quarter of a second that the clip doesn't have.
  const stop = everyFrame(() => {
    if (video.ended || video.currentTime >= to) video.currentTime = from;
    // A pause of our own rejects a start that is still under way.
    if (video.paused) video.play().catch(error => error.name !== 'AbortError' && onRefused());
  });
  return together(stop, () => video.pause());
}

function SourcePreview({ asset, start, span }: { asset: MediaAsset; start: MediaTime; span: MediaTime }) {
  const video = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [from, to] = [mediaTimeToSeconds({ time: start }), mediaTimeToSeconds({ time: start + span })];
  const hasPicture = asset.type === 'video' && Boolean(asset.url);
  useEffect(() => {
    // Before the metadata has come, this is where the film will open.
    if (video.current) video.current.currentTime = from;
  }, [from]);
  useEffect(() => {
    if (isPlaying && video.current) return loop(video.current, from, to, () => setPlaying(false));
  }, [isPlaying, from, to]);
  return (
    <>
      <div className={styles.picture}>
        {hasPicture ? (
          <video ref={video} src={asset.url} muted playsInline preload="metadata" />
        ) : (
          '这个素材没有可预览的画面'
        )}
      </div>
      <IconButton
        size="lg"
        label={isPlaying ? '暂停' : '播放这一段'}
        className={styles.play}
        disabled={!hasPicture}
        onClick={() => setPlaying(!isPlaying)}
      >
        {isPlaying ? <Pause /> : <Play />}
      </IconButton>
    </>
  );
}

interface SourceRangeDialogProps {
  trackId: string;
  element: AudibleElement;
  mediaAsset: MediaAsset;
  onClose: () => void;
}

/** Chooses another stretch of a clip's source, of the same length. It is open for as long as it is mounted. */
export function SourceRangeDialog({ trackId, element, mediaAsset, onClose }: SourceRangeDialogProps) {
  const { timeline } = useEditor();
  const { fps } = useTimelineView();
  const range = computeSourceRangeWindow(element, mediaAsset.duration);
  const [start, setStart] = useState(range.start);
  const timecode = (time: MediaTime) => formatTimecode({ time, rate: fps });

  function replace() {
    const patch = buildSourceRangePatch(element, range, start);
    timeline.updateElements({ updates: [{ trackId, elementId: element.id, patch }] });
    onClose();
  }

  return (
    <Modal
      open
      onClose={onClose}
      title="重选片段"
      width={640}
      scrimClosable
      initialFocus="[data-source-range]"
      classNames={{ body: styles.body }}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            取消
          </Button>
          <Button disabled={range.maxStart <= 0} onClick={replace}>
            替换片段
          </Button>
        </>
      }
    >
      <div tabIndex={-1} className={styles.content} data-source-range>
        <SourcePreview asset={mediaAsset} start={start} span={range.span} />
        <SourceRangeStrip {...range} start={start} mediaAsset={mediaAsset} onStartChange={setStart} />
        <div className={styles.times}>
          <span>入点 {timecode(start)}</span>
          <span>时长 {timecode(range.span)}</span>
          <span>出点 {timecode(start + range.span)}</span>
        </div>
        {range.maxStart <= 0 && <p className="cx-note">这个片段已经用满了整段原素材，没有可以挪动的余量。</p>}
      </div>
    </Modal>
  );
}
