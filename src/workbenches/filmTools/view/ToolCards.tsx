import { useState } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { upscaleSizes } from '@/models/video/tasks/videoTools';
import { canEditMedia } from '@/storage/media/hostJobs';
import { useVideoToolsPrice } from '../../mediaTasks/menu/cards';
import styles from './editor.module.css';
import { FrameCard, type ShownFilm } from './FrameCard';
import { TaskCard } from './TaskCard';
import { useTaskMarks } from './useTaskMarks';

const cloudLimits = '云端处理，源视频不超过 50M；提交后画布上会出现生成中节点。';

/** Offers the tools for the whole film. Their tasks outlive the editor, and speak for themselves. */
export function ToolCards({ nodeId, videoUrl, ...player }: ShownFilm) {
  const { marks, begin } = useTaskMarks(nodeId);
  const [videoSize, setVideoSize] = useState<(typeof upscaleSizes)[number]>('1080p');
  const upscalePrice = useVideoToolsPrice(videoUrl, 'VIDEO_UPSCALE', videoSize);
  const fpsPrice = useVideoToolsPrice(videoUrl, 'VIDEO_FPS');
  const canSplit = canEditMedia('extractAudio');
  const film = { sourceNodeId: nodeId, videoUrl };

  function split() {
    if (!canSplit) return void promptDesktopOnly('音频分离');
    begin('audio');
    sendWindowEvent('orvex_extract_audio_task', { nodeId, videoUrl });
  }

  return (
    <>
      <h3>TOOLS · 工具任务卡</h3>
      <FrameCard nodeId={nodeId} videoUrl={videoUrl} {...player} />
      <TaskCard
        name="视频超分"
        place="云端"
        badge="UPSCALE"
        summary={`超分 · ${videoSize}`}
        note={cloudLimits}
        mark={marks.upscale}
        onRun={() => {
          begin('upscale');
          const taskType = 'VIDEO_UPSCALE';
          sendWindowEvent('orvex_submit_video_tools_task', { ...film, taskType, videoSize });
        }}
      >
        <SegmentedControl
          size="sm"
          aria-label="目标分辨率"
          value={videoSize}
          options={upscaleSizes.map(value => ({ value, label: value }))}
          onChange={setVideoSize}
        />
        <PriceTag {...upscalePrice} label="预估价格" className={styles.price} />
      </TaskCard>
      <TaskCard
        name="帧率增强"
        place="云端"
        badge="FPS"
        summary="补帧 · 无需其他参数"
        note={`将视频补帧为更流畅的高帧率版本。${cloudLimits}`}
        mark={marks.fps}
        onRun={() => {
          begin('fps');
          sendWindowEvent('orvex_submit_video_tools_task', { ...film, taskType: 'VIDEO_FPS' });
        }}
      >
        <PriceTag {...fpsPrice} label="预估价格" className={styles.price} />
      </TaskCard>
      <TaskCard
        name="音频分离"
        place="桌面"
        placeTitle={canSplit ? undefined : '浏览器版不支持音频分离，请在桌面应用中使用'}
        badge="SPLIT"
        summary="双产出 · 无声视频 + 纯音频"
        note="把视频分成无声视频和音频，各生成一个节点。"
        mark={marks.audio}
        onRun={split}
      />
    </>
  );
}
