import { type ReactNode, useEffect, useState } from 'react';
import { confirmGivingUp } from '@/orders/confirmGivingUp';
import { downloadMedium, notify, placeOnCanvas, reasonOf, useMediumSaving } from '../library/avatarActions';
import type { AvatarRecord } from '../records';
import { hasOrdered } from './jobs/hasOrdered';
import type { VideoJob, VideoJobAsset } from './jobs/records';
import { useVideoAssets, useVideoJobs, videoAssets, videoJobRunner, videoJobs } from './jobs/services';
import { type MakerStep, nextStepOf, VideoMakerDialog } from './maker/VideoMakerDialog';
import { avatarVideoName, type ProductTab, VideoAssetPanel } from './panel/VideoAssetPanel';

interface VideoMakerOptions {
  avatars: readonly AvatarRecord[];
  onTabChange(tab: ProductTab): void;
}

/** A product as the canvas and the library take it. */
function mediumOf(asset: VideoJobAsset) {
  if (asset.kind === 'voice') {
    const { script, voice } = asset.snapshot;
    const name = script.title.trim() || [...script.text.trim()].slice(0, 20).join('') || '配音';
    return { type: 'audio', url: voice.audioUrl, name } as const;
  }
  const name = asset.kind === 'final' ? asset.title : avatarVideoName(asset);
  return { type: 'video', url: asset.output.videoUrl, name } as const;
}

/** Films of digital humans: what was made, what is being made, and the window that makes them. */
export function useVideoMaker({ avatars, onTabChange }: VideoMakerOptions) {
  const jobs = useVideoJobs();
  const assets = useVideoAssets();
  const [open, setOpen] = useState<{ id: string; step: MakerStep }>();
  const saving = useMediumSaving('存到');
  useEffect(() => {
    void videoJobs.hydrate();
    void videoAssets.hydrate();
    return () => videoJobRunner.setOpen(undefined);
  }, []);

  function openJob(job: VideoJob | undefined, step = job && nextStepOf(job.data.koubo)) {
    if (!job || !step) return;
    videoJobRunner.setOpen(job.id);
    setOpen({ id: job.id, step });
  }
  function close() {
    videoJobRunner.setOpen(undefined);
    setOpen(undefined);
  }

  async function place(asset: VideoJobAsset) {
    const { type, url, name } = mediumOf(asset);
    try {
      if (await placeOnCanvas(type, url, name)) notify('已放到画布', 'success');
    } catch (error) {
      notify(`插入画布失败：${reasonOf(error)}`);
    }
  }

  const panel = (tab: ProductTab): ReactNode => (
    <>
      <VideoAssetPanel
        tab={tab}
        assets={assets}
        jobs={jobs}
        avatars={avatars}
        unavailable={videoAssets.ready && !videoAssets.available}
        loading={!videoAssets.ready || !videoJobs.ready}
        onUseVoice={({ id, avatarId }) => {
          const avatar = avatars.find(other => other.id === avatarId) ?? avatars[0];
          if (avatar) openJob(videoJobRunner.createJobFromVoice(id, avatar));
          else notify('先建一个数字人');
        }}
        onMakeFinal={({ id }) => openJob(videoJobRunner.createJobFromAvatarVideo(id), 'final')}
        onPlace={asset => void place(asset)}
        onSave={asset => saving.open(mediumOf(asset))}
        onDownload={({ title, output }) =>
          void downloadMedium(output.videoUrl, `${title.trim() || '成片'}.mp4`, '保存成片')
        }
        onDelete={async ({ id }) => {
          if (!(await videoJobRunner.removeAsset(id))) notify('删除失败：本机存储写入被拒绝。');
        }}
        onOpenJob={job => openJob(job)}
        onRetryJob={({ id }) =>
          void videoJobRunner.retry(id).catch(error => notify(`重试失败：${reasonOf(error)}`))
        }
        onDismissJob={async job => {
          if (!Object.values(job.data.koubo.stages).some(hasOrdered) || (await confirmGivingUp()))
            videoJobRunner.dismiss(job.id);
        }}
      />
      {saving.dialog}
    </>
  );

  const job = open && jobs.find(({ id }) => id === open.id);
  return {
    panel,
    openForAvatar: (avatar: AvatarRecord) => openJob(videoJobRunner.createJob(avatar), 'voice'),
    maker: job && (
      <VideoMakerDialog
        key={job.id}
        job={job}
        initialStep={open.step}
        onClose={close}
        onPlace={id => {
          const asset = videoAssets.get(id);
          if (asset) void place(asset);
        }}
        onRunInBackground={() => {
          close();
          onTabChange('final');
        }}
      />
    ),
  };
}
