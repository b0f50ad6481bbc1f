/*
 * Shows where a lip-sync task stands: the selected video with its faces, the selected audio, and
 * banners for errors and progress. `LipSyncCard` reads the task once and hands it down, so both
 * sides draw from the same state. Clicks go straight to functions of the task module, and the card
 * sees their effect through `useLipSyncTask`.
 */
import { AudioLines, ScanFace, UserRound, X } from 'lucide-react';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Banner } from '@/kit/status/Banner';
import type { ConsoleReferenceItem } from '../../references/records';
import { MediaFace } from '../../references/strip/MediaFace';
import styles from './lipSync.module.css';
import { type FoundFaces, isBusy, type LipSyncStatus } from './rules';
import { clearFaceCache, identifyFace, type LipSyncTask, setSelectedFaceId, useLipSyncTask } from './task';

/**
 * `idle` and `failed` have no text and so no progress banner. What went wrong is told by the
 * task's `error`.
 */
const statusTexts: Partial<Record<LipSyncStatus, string>> = {
  identifying: '正在识别人脸...',
  creating: '正在创建对口型任务...',
  processing: '正在生成对口型视频...',
  completed: '对口型视频已生成并回写到画布。',
};

/**
 * The order of the tests decides. A model that takes no face gets its line even if faces are at
 * hand, and found faces come before the status, so the old count stays visible while faces are
 * being identified again.
 */
function guideLine({ choosesFace, found, status }: LipSyncTask): string {
  if (!choosesFace) return '画面中的人物将按所选音频开口，无需识别人脸';
  if (found) return `已识别 ${found.faces.length} 张人脸 · 点击头像选择目标`;
  return status === 'identifying' ? '正在识别人脸...' : '先识别人脸，再选择画布音频';
}

/**
 * Faces are told apart by id, while the spoken label counts from 1, so the first one is `人脸 1`. A
 * face without a picture gets an icon instead.
 */
function FaceRow({ faces, selectedFaceId }: FoundFaces) {
  return (
    <>
      {faces.map(({ face_id: id, face_image: image }, place) => (
        <button
          key={id}
          type="button"
          className={styles.face}
          aria-label={`人脸 ${place + 1}`}
          aria-pressed={id === selectedFaceId}
          onClick={() => setSelectedFaceId(id)}
        >
          {image ? <img src={image} alt="" draggable={false} /> : <UserRound size={16} />}
        </button>
      ))}
      <IconButton size="sm" label="清除人脸" title="清除人脸" onClick={clearFaceCache}>
        <X size={14} />
      </IconButton>
    </>
  );
}

function VideoSide({ video, task }: { video: ConsoleReferenceItem; task: LipSyncTask }) {
  // The button shows its spinner only while faces are being identified, but it is disabled in all
  // busy states, so a new search can't be started from here during creation or processing. The
  // video's length is rounded for display: 12.6 reads `13s`.
  const { videoSeconds, choosesFace, found, status } = task;
  return (
    <div className={styles.side}>
      <span className={styles.thumb}>
        <MediaFace item={video} />
      </span>
      <div className={styles.text}>
        <p>
          <b>{video.displayName}</b>
          {videoSeconds && `${Math.round(videoSeconds)}s`}
        </p>
        <p>{guideLine(task)}</p>
        {choosesFace && (
          <div className={styles.faces}>
            {found && <FaceRow {...found} />}
            <Button
              variant="secondary"
              size="sm"
              iconLeft={<ScanFace size={14} />}
              loading={status === 'identifying'}
              disabled={isBusy(status)}
              onClick={identifyFace}
            >
              {found ? '重新识别人脸' : '识别人脸'}
            </Button>
          </div>
        )}
      </div>
    </div>
  );
}

function AudioSide({ audioData, audioCount, status }: LipSyncTask) {
  // `||` also replaces an empty name, which `??` would let through.
  const name = audioData?.name || '未命名音频';
  // React writes `false` on a data attribute as the text "false", which a `[data-empty]` selector
  // would still match. `undefined` leaves the attribute out. When no audio is given, the count
  // tells too many selected nodes from none.
  return (
    <div className={styles.side} data-empty={!audioData || undefined}>
      <AudioLines size={20} aria-hidden />
      {audioData ? (
        <div className={styles.text}>
          <p>已选音频</p>
          <p title={name}>
            <b>{name}</b>
            {formatPlayTime(audioData.duration || undefined)}
          </p>
          <p>{isBusy(status) ? '处理中...' : '已就绪'}</p>
        </div>
      ) : (
        <span>{audioCount > 1 ? '请只选中 1 个音频节点' : '请选中音频节点'}</span>
      )}
    </div>
  );
}

/** Stands in the prompt's place: who is to speak, and what. */
export function LipSyncCard() {
  const task = useLipSyncTask();
  // The error and progress banners stand outside the branch for the video, so they still show when
  // the selection no longer gives one.
  const { video, error, status } = task;
  return (
    <div className={styles.card}>
      {video ? (
        <div className="cx-wrap">
          <VideoSide video={video} task={task} />
          <AudioSide {...task} />
        </div>
      ) : (
        <Banner variant="warn">请只选中 1 个视频节点后再使用对口型。</Banner>
      )}
      {error && <Banner variant="err">{error}</Banner>}
      {statusTexts[status] && (
        <Banner variant={status === 'completed' ? 'ok' : 'info'}>{statusTexts[status]}</Banner>
      )}
      {video && task.choosesFace && <small>裁剪与音量在『参数设置』中调整</small>}
    </div>
  );
}
