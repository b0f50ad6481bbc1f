/*
 * Lets the user look for a single frame and hand it over as a picture. The chosen frame is held as
 * a number on a grid of 30 steps a second; buttons, arrow keys and the slider change that number,
 * and an effect asks the film clock to show the matching time. The timecode and the slider are
 * drawn from the same number, so they can run ahead of a player that is still seeking. Taking the
 * picture waits for the clock first, then passes the image and the time that the clock answered to
 * `onExtractFrame`.
 */
import { type MouseEvent, type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { createLog } from '@/common/log';
import { clamp } from '@/common/numbers';
import { twoDigits } from '@/common/timeTexts';
import { Button } from '@/kit/controls/Button';
import { SeekLine } from '@/kit/controls/SeekLine';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import { useKeyPress } from '@/kit/useKeyPress';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { useFilmSource } from '@/storage/media/playback/useFilmSource';
import { takePicture } from '../film/takePicture';
import { useFilmClock } from '../film/useFilmClock';
import { useFilmMetadata } from '../film/useFilmMetadata';
import styles from './extractor.module.css';

const log = createLog('FrameExtractor');

/** Whatever the film has: what this dialog counts are its steps. */
const fps = 30;
const repeatDelayMs = 400;
const repeatMs = 60;

/** "0:01.50" */
export function frameTimecode(index: number): string {
  // Rounded as one whole before it is split: frame 59 is at 1.9667 s, so 197 hundredths, which
  // read as 0:01.97.
  const hundredths = Math.round((Math.max(0, index) / fps) * 100);
  const seconds = Math.floor(hundredths / 100);
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}.${twoDigits(hundredths % 100)}`;
}

/** Calls at the press, and again and again while it lasts. */
function useHeldPress(act: (delta: number) => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const release = () => clearTimeout(timer.current);
  // Repeats run on from timers of an earlier render. The effect event lets them reach the newest
  // `act`, so each step counts from the current frame and not from the one at the press.
  const actNow = useEffectEvent(act);
  useEffect(() => () => clearTimeout(timer.current), []);
  return (delta: number) => ({
    onPointerDown({ button }: PointerEvent) {
      if (button !== 0) return;
      const repeat = () => {
        actNow(delta);
        timer.current = setTimeout(repeat, repeatMs);
      };
      // Acts at about 0, 400, 460, 520 ms and so on; a release before 400 ms leaves a single step.
      actNow(delta);
      timer.current = setTimeout(repeat, repeatDelayMs);
    },
    // A press of Enter comes without a pointer.
    onClick: ({ detail }: MouseEvent) => detail === 0 && act(delta),
    onPointerUp: release,
    onPointerLeave: release,
    onPointerCancel: release,
  });
}

interface FrameExtractorProps {
  videoUrl: string;
  initialTime?: number;
  onClose(): void;
  /** False when the canvas has refused it, which the user has read. */
  onExtractFrame(frameData: string, seconds: number): boolean;
}

/** Finds one frame of a film and takes it as a picture. */
export function FrameExtractor({ videoUrl, initialTime = 0, onClose, onExtractFrame }: FrameExtractorProps) {
  usePanelTracking('tool.frame-extract');
  const source = useFilmSource(videoUrl);
  // Kept in state and not in a ref: a new `attempt` mounts another element, and the clock and the
  // metadata must be made anew for it.
  const [video, setVideo] = useState<HTMLVideoElement | null>(null);
  const clock = useFilmClock(video, fps);
  const { duration } = useFilmMetadata(video);
  const [wanted, setWanted] = useState(() => Math.max(0, Math.round(initialTime * fps)));
  const [isLive, setLive] = useState(false);
  const [isTaking, setTaking] = useState(false);
  const last = Math.round(duration * fps);
  // While the duration is 0, `last` is 0 too; clamping then would give frame 0 in place of the one
  // from `initialTime`.
  const index = duration > 0 ? Math.min(wanted, last) : wanted;

  useEffect(() => {
    // A drag can ask many times during one seek; the clock keeps just the newest wish, so nothing
    // has to be queued or awaited here.
    if (duration > 0) void clock?.show(index / fps);
  }, [clock, duration, index]);

  // Counted from the clamped `index`: with `wanted` at 100 and `last` at 60, a step back gives 59
  // at once.
  const step = (delta: number) => setWanted(clamp(index + delta, 0, last));
  const held = useHeldPress(step);
  useKeyPress(event => {
    const delta = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // The slider moves by its own keys.
    if (!delta || isComposingKey(event) || event.target instanceof HTMLInputElement) return;
    event.preventDefault();
    step(delta);
  });

  async function take() {
    if (!video?.videoWidth || !clock) return;
    setTaking(true);
    try {
      // The player may still be on its way to the frame.
      const seconds = await clock.show(index / fps);
      // A refusal leaves the dialog open and the button ready again. After success `isTaking`
      // stays set, since the dialog is told to close.
      if (!onExtractFrame(await takePicture(video, videoUrl), seconds)) return setTaking(false);
      toast.success(`已抽取 ${frameTimecode(index)} 帧 → 新图片节点`);
      onClose();
    } catch (error) {
      log.error('抽帧失败', error);
      toast.error('抽帧失败，请重试');
      setTaking(false);
    }
  }

  const timecode = frameTimecode(index);
  return (
    <Modal
      open
      title="抽帧"
      width={640}
      scrimClosable
      initialFocus="[data-step]"
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            取消
          </Button>
          <Button variant="primary" loading={isTaking} onClick={take}>
            抽取此帧
          </Button>
        </>
      }
    >
      <p className={styles.hint}>拖动播放头选择要抽取的帧</p>
      <div className={styles.preview}>
        <video
          className="cx-contain"
          key={source.attempt}
          ref={setVideo}
          src={source.effectiveSrc}
          muted
          playsInline
          preload="auto"
          onError={source.handleError}
        />
        {source.error ? <p role="alert">{source.error}</p> : <strong>{timecode}</strong>}
      </div>
      <div className={styles.steps}>
        <button type="button" title="上一帧（←）" aria-label="上一帧" data-step {...held(-1)}>
          ‹
        </button>
        <SeekLine
          aria-label="播放头"
          max={last}
          step={1}
          value={index}
          onChange={({ currentTarget }) => {
            setWanted(currentTarget.valueAsNumber);
            setLive(true);
          }}
          onPointerUp={() => setLive(false)}
          onKeyUp={() => setLive(false)}
          onBlur={() => setLive(false)}
        />
        <button type="button" title="下一帧（→）" aria-label="下一帧" {...held(1)}>
          ›
        </button>
        <output data-live={isLive || undefined}>
          {timecode} · 第 {index + 1} 帧
        </output>
      </div>
    </Modal>
  );
}
