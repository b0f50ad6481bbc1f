import {
  AudioSampleSource,
  canEncodeVideo,
  Mp4OutputFormat,
  type Output,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny';
import type { TimelineMix } from '../../media/sound/mixdown';
import { elementEnd, isCroppableElement } from '../../model/elements';
import { isEncodable } from '../../model/encodableSize';
import type { ExportOptions } from '../../model/exports';
import { type FrameRate, frameDuration, frameRateToNumber } from '../../model/frames';
import { lastFrameTime } from '../../model/shownFrames';
import { type MediaTime, mediaTimeToSeconds } from '../../model/time';
import { listPlayedTransitions } from '../../timeline/transitions/trackTransitions';
import { coverFrameTime } from './cover';
import { openExportPictures } from './pictures/exportPictures';
import type { Cut } from './pictures/painter';
import { ensureSoundEncoder } from './soundEncoders';
import { addSound, BITRATE_BY_QUALITY, writeMedia } from './writeMedia';

export interface VideoJob extends Pick<ExportOptions, 'format' | 'quality' | 'coverTime'> {
  cut: Cut;
  fps: FrameRate;
  coverFrame?: OffscreenCanvas;
  mix: TimelineMix | null;
  /** Called before every frame, and at the end. An error that it throws ends the export. */
  checkpoint(progress: number): void;
}

/** No encoder's packets of sound are shorter. */
const MIN_PACKET_SECONDS = 0.01;

export async function encodeVideo(job: VideoJob): Promise<Blob> {
  const { format, fps, coverTime, coverFrame, mix, checkpoint } = job;
  const ticksPerFrame = frameDuration(fps);
  const lastFrame = lastFrameTime(job.cut.tracks, fps);
  const duration = mediaTimeToSeconds({ time: ticksPerFrame });
  // Where a sound ends a little later, the last picture stays.
  const heardFrames = mix ? Math.round(mix.length / mix.sampleRate / duration) : 0;
  const frameCount = Math.max(lastFrame / ticksPerFrame + 1, heardFrames);
  const { source, size } = await createPictureSource(job);
  // With its index at the front, an MP4 file plays while it is still being fetched.
  const container =
    format === 'webm' ? new WebMOutputFormat() : new Mp4OutputFormat({ fastStart: 'reserve' });

  return writeMedia(container, async output => {
    output.addVideoTrack(source, { frameRate: frameRateToNumber(fps), maximumPacketCount: frameCount });
    const sound = mix && (await addSoundTrack(output, mix, job));
    await output.start();
    const pictures = openExportPictures(job.cut, size);
    const cuts = listCutFrames(job.cut, ticksPerFrame);
    try {
      for (let index = 0; index < frameCount; index++) {
        checkpoint(index / frameCount);
        const timestamp = mediaTimeToSeconds({ time: index * ticksPerFrame });
        await sound?.feedUpTo(timestamp);
        const time = coverFrameTime({ index, frameCount, ticksPerFrame, coverTime });
        const picture = await (index === 0 && coverFrame
          ? pictures.ofCanvas(coverFrame)
          : pictures.at(Math.min(time, lastFrame)));
        picture.setTimestamp(timestamp);
        picture.setDuration(duration);
        // A "false" would also forbid the regular ones, without which a player can't jump.
        await source.add(picture, { keyFrame: cuts.has(index) || undefined }).finally(() => picture.close());
      }
      await sound?.feedUpTo(Number.POSITIVE_INFINITY);
      checkpoint(1);
    } finally {
      pictures.close();
      await sound?.close();
    }
  });
}

/** How many frames of a transition are coded as differences: each changes too little for the encoder to take it up. */
const FADED_FRAMES = 3;

/**
 * The frames with which a picture or a transition begins or ends, and some between. Coded as the difference to the one
 * before, they would be covered with its squares for up to a second.
 */
function listCutFrames({ tracks: { main, overlay } }: Cut, ticksPerFrame: MediaTime): Set<number> {
  const frames = new Set([0]);
  for (const track of [main, ...overlay]) {
    const clips = track.elements.filter(isCroppableElement);
    for (const time of clips.flatMap(clip => [clip.startTime, elementEnd(clip)]))
      frames.add(Math.ceil(time / ticksPerFrame));
    for (const { rightElementId, duration } of listPlayedTransitions(track)) {
      const seam = clips.find(({ id }) => id === rightElementId)?.startTime ?? 0;
      const end = Math.ceil((seam + duration / 2) / ticksPerFrame);
      for (let frame = end; frame * ticksPerFrame >= seam - duration / 2; frame -= FADED_FRAMES)
        frames.add(frame);
    }
  }
  return frames;
}

async function createPictureSource({ format, quality: level, cut, fps }: VideoJob) {
  const { canvasSize } = cut.settings;
  const codec = format === 'webm' ? 'vp9' : 'avc';
  const quality = BITRATE_BY_QUALITY[level];
  // H.264 takes even sizes only. Older cuts may have one that is too large by a few rows.
  const step = isEncodable(canvasSize) ? 2 : 16;
  const fit = (side: number) => (codec === 'avc' ? side - (side % step) : side);
  const size = { width: fit(canvasSize.width), height: fit(canvasSize.height) };
  const wish = { ...size, quality, frameRate: frameRateToNumber(fps) };
  if (!(await canEncodeVideo(codec, wish).catch(() => false))) {
    throw new Error(
      `无法把 ${canvasSize.width}×${canvasSize.height} 的画面编码为 ${format.toUpperCase()}，请调整画面尺寸或换一种格式`,
    );
  }
  return { source: new VideoSampleSource({ codec, quality }), size };
}

/** The sound goes in between the frames: the muxer keeps in memory whatever one track is ahead of the other. */
async function addSoundTrack(output: Output, mix: TimelineMix, { format, quality }: VideoJob) {
  const { sampleRate, length } = mix;
  const codec = format === 'webm' ? 'opus' : 'aac';
  if (codec === 'aac') await ensureSoundEncoder(codec);
  const source = new AudioSampleSource({ codec, quality: BITRATE_BY_QUALITY[quality] });
  output.addAudioTrack(source, {
    maximumPacketCount: Math.ceil((length / sampleRate + 1) / MIN_PACKET_SECONDS),
  });
  const windows = mix.windows();
  /** A window is mixed while the frames before it are encoded. Its failure shows when it is needed. */
  function mixAhead() {
    const window = windows.next();
    window.catch(() => {});
    return window;
  }
  let coming: ReturnType<typeof mixAhead> | undefined;
  let firstFrame = 0;
  return {
    async feedUpTo(seconds: number) {
      while (firstFrame <= seconds * sampleRate) {
        const { value: sound } = await (coming ?? mixAhead());
        if (!sound) return;
        coming = mixAhead();
        await addSound(source, sound, { firstFrame, sampleRate });
        firstFrame += sound[0].length;
      }
    },
    close: () => windows.return(),
  };
}
