import { type ReactNode, useState } from 'react';
import { getParloApiKey, useApiConfigStore } from '@/account/apiConfig';
import { sendWindowEvent } from '@/common/windowEvents';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { separationModel, separationQuote } from '@/generation/families/audio/separation';
import { useQuoteVideoSeconds } from '@/generation/launch/videoSeconds';
import { buildConsoleQuoteRequest } from '@/generation/prices/quotes/buildQuoteItem';
import { PriceTag, type PriceTagProps } from '@/generation/prices/view/PriceTag';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { upscaleSizes } from '@/models/video/tasks/videoTools';
import { videoToolsModel } from '../tasks/videoTools';
import styles from './menu.module.css';
import '../events';

export interface TaskCardProps {
  nodeId: string;
  videoUrl: string;
  /** Whether the card takes the focus, as the menu was opened with the keyboard. */
  takesFocus: boolean;
  onClose(): void;
}

interface CardFrameProps {
  name: string;
  takesFocus: boolean;
  price: Omit<PriceTagProps, 'label'>;
  onStart(): void;
  children: ReactNode;
}

function CardFrame({ name, takesFocus, price, onStart, children }: CardFrameProps) {
  return (
    <section
      aria-label={name}
      tabIndex={-1}
      className={`cx-panel ${styles.card}`}
      ref={card => {
        if (takesFocus) card?.focus({ preventScroll: true });
      }}
    >
      {children}
      <PriceTag {...price} label="预估价格" className={styles.price} />
      <p>按视频时长计费，以实际扣费为准；结果会放在原视频旁边。</p>
      <Button variant="primary" size="sm" onClick={onStart}>
        开始处理
      </Button>
    </section>
  );
}

/** The price of a run of the video tools. It isn't shown until the film is measured. */
export function useVideoToolsPrice(
  videoUrl: string,
  taskType: 'VIDEO_UPSCALE' | 'VIDEO_FPS',
  resolution?: string,
): CardFrameProps['price'] {
  const apiProvider = useApiConfigStore(config => config.currentApiProvider);
  const { seconds, pending } = useQuoteVideoSeconds(videoToolsModel, [videoUrl]);
  const quote = buildConsoleQuoteRequest({
    mode: 'VIDEO',
    modelId: videoToolsModel,
    taskType,
    refCounts: { images: 0, videos: 1, audios: 0 },
    config: { ...defaultGenerationConfig, count: 1 },
    apiProvider,
    videoResolution: resolution,
    inputVideoSeconds: seconds,
  });
  return { modelId: videoToolsModel, taskType, resolution, quote, quoteHold: pending };
}

export function UpscaleCard({ nodeId: sourceNodeId, videoUrl, takesFocus, onClose }: TaskCardProps) {
  const [videoSize, setVideoSize] = useState<(typeof upscaleSizes)[number]>('1080p');
  const taskType = 'VIDEO_UPSCALE';
  const price = useVideoToolsPrice(videoUrl, taskType, videoSize);
  function start() {
    sendWindowEvent('orvex_submit_video_tools_task', { sourceNodeId, videoUrl, taskType, videoSize });
    onClose();
  }
  return (
    <CardFrame name="视频超分" takesFocus={takesFocus} price={price} onStart={start}>
      <h4>目标分辨率</h4>
      <SegmentedControl
        size="sm"
        aria-label="目标分辨率"
        value={videoSize}
        options={upscaleSizes.map(value => ({ value, label: value.toUpperCase().replace('P', 'p') }))}
        onChange={setVideoSize}
      />
    </CardFrame>
  );
}

export function FrameRateCard({ nodeId: sourceNodeId, videoUrl, takesFocus, onClose }: TaskCardProps) {
  const taskType = 'VIDEO_FPS';
  const price = useVideoToolsPrice(videoUrl, taskType);
  function start() {
    sendWindowEvent('orvex_submit_video_tools_task', { sourceNodeId, videoUrl, taskType });
    onClose();
  }
  return (
    <CardFrame name="帧率增强" takesFocus={takesFocus} price={price} onStart={start}>
      <p className={styles.lead}>将视频补帧为更流畅的高帧率版本，无需其他参数。</p>
    </CardFrame>
  );
}

export function SeparationCard({ nodeId: sourceNodeId, videoUrl, takesFocus, onClose }: TaskCardProps) {
  const { seconds, pending } = useQuoteVideoSeconds(separationModel, [videoUrl]);
  const quote =
    seconds && getParloApiKey()
      ? ({ modelId: separationModel, request: separationQuote(seconds), multiplier: 1, unit: '次' } as const)
      : undefined;
  function start() {
    sendWindowEvent('orvex_submit_audio_separation_task', {
      sourceNodeId,
      videoUrl,
      taskType: 'VOCAL_SEPARATION',
    });
    onClose();
  }
  const price = { modelId: separationModel, quote, quoteHold: pending };
  return (
    <CardFrame name="AI 人声分离" takesFocus={takesFocus} price={price} onStart={start}>
      <p className={styles.lead}>把视频的声音分成人声和伴奏两段音频。</p>
    </CardFrame>
  );
}
