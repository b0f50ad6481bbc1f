import { Download, Film, ImagePlus, PencilLine, RefreshCw, UserRound } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { formatUnixTime } from '@/account/wallet/dates';
import { formatRelativeTime } from '@/common/relativeTime';
import { miniMaxLabelOf } from '@/console/model/voices/providerVoices';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { TextField } from '@/kit/controls/TextField';
import { CardGrid } from '@/kit/lists/CardGrid';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { MediaTile } from '@/library/pane/MediaTile';
import { AvatarVoicePicker } from '../../clips/AvatarVoicePicker';
import { canUploadAvatarMedia } from '../../clips/uploads';
import { maxNameLength, nameTakenMessage } from '../../names';
import type { AvatarRecord, PendingClip } from '../../records';
import { dismissClip } from '../avatarActions';
import { ClipFailureCard } from '../cards/ClipFailureCard';
import { InlineDeleteConfirm } from '../cards/InlineDeleteConfirm';
import styles from './film.module.css';
import { isMadeOfFilm } from './filmForm';
import type { FilmView, VideoAvatarStudio } from './useVideoAvatarStudio';

interface FilmStudioProps {
  studio: VideoAvatarStudio;
  avatars: readonly AvatarRecord[];
  jobs: readonly PendingClip[];
  onOpenDetail(avatar: AvatarRecord): void;
  onDelete(avatar: AvatarRecord): void;
  onInsert?(avatar: AvatarRecord): void;
  onDownload(avatar: AvatarRecord): void;
  onClose(): void;
}

const views: { value: FilmView; label: string }[] = [
  { value: 'session', label: '本次生成' },
  { value: 'history', label: '历史记录' },
];

function FilmField({ studio }: { studio: VideoAvatarStudio }) {
  const { form, isBusy, pickFile } = studio;
  const canUpload = canUploadAvatarMedia();
  const choose = (label: string) => (
    <FileButton
      accept="video/*"
      disabled={!canUpload || isBusy}
      aria-label={form.videoUrl ? undefined : '选择出镜视频'}
      onChoose={file => void pickFile(file)}
    >
      {label}
    </FileButton>
  );
  if (form.videoUrl && !isBusy) {
    return (
      <>
        {/* biome-ignore lint/a11y/useMediaCaption: it is the user's own */}
        <video
          src={form.videoUrl}
          poster={form.coverUrl}
          controls
          playsInline
          aria-label="出镜视频预览"
          className={styles.film}
        />
        {canUpload && choose('更换视频')}
      </>
    );
  }
  return (
    <div className={styles.drop}>
      {isBusy ? (
        <>
          <Spinner size={20} />
          视频上传中…
          <small>视频较大时需要多等一会儿</small>
        </>
      ) : (
        <>
          <Film size={24} aria-hidden />
          {canUpload ? choose('选择本地视频') : '上传本地文件前，请先登录'}
        </>
      )}
    </div>
  );
}

function Composer({ studio }: { studio: VideoAvatarStudio }) {
  const { form, change, warning, error, problem, isBusy, generate } = studio;
  const hint = useId();
  return (
    <section aria-label="生成参数" className={styles.composer}>
      <span className={styles.label}>出镜视频</span>
      <FilmField studio={studio} />
      <small>素材越长，成片画面重复得越不明显。</small>
      {[warning, error].filter(Boolean).map(text => (
        <small key={text} role="alert" className={styles.warning}>
          {text}
        </small>
      ))}
      <span className={styles.label}>名称 *</span>
      <TextField
        aria-label="数字人名称"
        placeholder="比如：主持人阿水"
        maxLength={maxNameLength}
        value={form.name}
        onChange={name => change({ name })}
      />
      <span className={styles.label}>声音 *</span>
      <AvatarVoicePicker value={form.voiceId} onChange={voiceId => change({ voiceId })} />
      <footer>
        {problem === nameTakenMessage && (
          <small id={hint} className={styles.warning}>
            {problem}
          </small>
        )}
        <Button generates disabled={isBusy || problem !== ''} title={problem || undefined} onClick={generate}>
          生成
        </Button>
      </footer>
    </section>
  );
}

/** A clip that plays under the pointer, and leads to its digital human. */
function VideoClipCard({
  name,
  videoUrl,
  coverUrl,
  onOpen,
}: {
  name: string;
  videoUrl?: string;
  coverUrl: string;
  onOpen?(): void;
}) {
  const [isUnderPointer, setUnderPointer] = useState(false);
  return (
    <button
      type="button"
      className={styles.clip}
      disabled={!onOpen}
      aria-label={`查看「${name}」详情`}
      title={name}
      onClick={onOpen}
      onPointerEnter={() => setUnderPointer(true)}
      onPointerLeave={() => setUnderPointer(false)}
    >
      <MediaTile isPublic type="image" url={coverUrl} />
      {isUnderPointer && videoUrl && <video src={videoUrl} autoPlay muted loop playsInline />}
    </button>
  );
}

interface ResultProps extends FilmStudioProps {
  job: PendingClip;
}

function VideoJobCard({ job, studio, avatars, onOpenDetail }: ResultProps) {
  const { id, status, clip, request } = job;
  const made = avatars.find(({ videoUrl }) => videoUrl && videoUrl === clip?.videoUrl);
  return (
    <figure className={`cx-stack cx-near ${styles.job}`}>
      {status === 'done' && clip ? (
        <VideoClipCard
          name={request.name}
          videoUrl={clip.videoUrl}
          coverUrl={request.coverUrl}
          onOpen={made && (() => onOpenDetail(made))}
        />
      ) : (
        <span className={styles.clip}>
          <MediaTile isPublic type="image" url={request.coverUrl} />
          <span className={styles.over}>
            {status === 'failed' ? (
              <ClipFailureCard compact job={job} onRetry={() => studio.retry(id)} />
            ) : (
              <Spinner size={20} />
            )}
          </span>
        </span>
      )}
      <figcaption>
        {request.name}
        {status === 'running' && <small>生成中</small>}
        {status === 'failed' && (
          <Button variant="ghost" size="sm" onClick={() => void dismissClip(job)}>
            移除
          </Button>
        )}
      </figcaption>
    </figure>
  );
}

function Row({
  name,
  voiceId,
  time,
  actions,
  children,
}: {
  name: string;
  voiceId: string;
  time: number;
  actions: ReactNode;
  children: ReactNode;
}) {
  return (
    <article className={`cx-stack ${styles.record}`}>
      <header className="cx-row cx-wrap">
        <small>视频生</small>
        <small>{miniMaxLabelOf(voiceId)}</small>
        <time dateTime={new Date(time).toISOString()} title={formatUnixTime(time / 1000)}>
          {formatRelativeTime(time, Date.now())}
        </time>
        {actions}
      </header>
      <strong>{name}</strong>
      {children}
    </article>
  );
}

function VideoAvatarHistoryRow({ avatar, studio, ...props }: FilmStudioProps & { avatar: AvatarRecord }) {
  const { name, voiceId, createdAt, videoUrl, imageUrl } = avatar;
  const { onInsert, onDownload, onOpenDetail, onDelete } = props;
  return (
    <Row
      name={name}
      voiceId={voiceId}
      time={createdAt}
      actions={
        <InlineDeleteConfirm question="删除这个数字人？" onConfirm={() => onDelete(avatar)}>
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<PencilLine />}
            disabled={studio.isBusy}
            onClick={() => void studio.edit(avatar)}
          >
            重新编辑
          </Button>
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<RefreshCw />}
            disabled={studio.isBusy}
            onClick={() => void studio.regenerate(avatar)}
          >
            再次生成
          </Button>
        </InlineDeleteConfirm>
      }
    >
      <div className={styles.made}>
        <VideoClipCard
          name={name}
          videoUrl={videoUrl}
          coverUrl={imageUrl}
          onOpen={() => onOpenDetail(avatar)}
        />
        <span>
          {onInsert && (
            <Button variant="secondary" size="sm" iconLeft={<ImagePlus />} onClick={() => onInsert(avatar)}>
              插入画布
            </Button>
          )}
          {videoUrl && (
            <Button variant="secondary" size="sm" iconLeft={<Download />} onClick={() => onDownload(avatar)}>
              下载
            </Button>
          )}
        </span>
      </div>
    </Row>
  );
}

function FailedVideoJobRow({ job, studio }: Pick<ResultProps, 'job' | 'studio'>) {
  const { id, request, createdAt } = job;
  return (
    <Row
      name={request.name}
      voiceId={request.voiceId}
      time={createdAt}
      actions={<InlineDeleteConfirm question="删除这条失败记录？" onConfirm={() => void dismissClip(job)} />}
    >
      <div className={styles.made}>
        <ClipFailureCard job={job} onRetry={() => studio.retry(id)} />
      </div>
    </Row>
  );
}

/** Failed jobs first, which still ask for something, then the finished digital humans. */
const historyOf = ({ avatars, jobs }: Pick<FilmStudioProps, 'avatars' | 'jobs'>) => [
  ...jobs.filter(({ status, request }) => status === 'failed' && request.input.originKind === 'video'),
  ...avatars.filter(isMadeOfFilm),
];

function History({ items, ...props }: FilmStudioProps & { items: ReturnType<typeof historyOf> }) {
  if (items.length === 0) {
    return (
      <EmptyState className={styles.empty} icon={<UserRound size={28} />} title="还没有用视频生成的数字人" />
    );
  }
  return (
    <CardGrid
      className={styles.history}
      items={items}
      keyOf={({ id }) => id}
      leastWidth={Infinity}
      gap={20}
      heightOf={() => 270}
      renderCard={item =>
        'request' in item ? (
          <FailedVideoJobRow job={item} studio={props.studio} />
        ) : (
          <VideoAvatarHistoryRow {...props} avatar={item} />
        )
      }
    />
  );
}

function Results(props: FilmStudioProps) {
  const { studio } = props;
  const { view, setView, session } = studio;
  const history = historyOf(props);
  return (
    <section aria-label="生成结果" className={styles.results}>
      <header>
        <SegmentedControl size="sm" aria-label="显示" value={view} options={views} onChange={setView} />
        {view === 'history' && <small>{`共 ${history.length} 条记录`}</small>}
      </header>
      {view === 'history' && <History {...props} items={history} />}
      {view === 'session' &&
        (session.length === 0 ? (
          <EmptyState
            className={styles.empty}
            icon={<Film size={28} />}
            title="点击生成"
            hint="上传出镜视频并点击「生成」，底片会出现在这里"
          />
        ) : (
          <div className={styles.jobs}>
            {session.map(job => (
              <VideoJobCard key={job.id} {...props} job={job} />
            ))}
          </div>
        ))}
    </section>
  );
}

/** A film of a real person becomes a digital human. */
export const VideoAvatarStudioDialog = (props: FilmStudioProps) => (
  <Modal
    open
    sub
    title="视频生数字人"
    width={1040}
    height={680}
    classNames={{ body: styles.studio }}
    onClose={props.onClose}
  >
    <Composer studio={props.studio} />
    <Results {...props} />
  </Modal>
);
