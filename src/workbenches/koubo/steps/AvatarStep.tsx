import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { errorMessage } from '@/common/errors';
import { sendWindowEvent } from '@/common/windowEvents';
import { classNames } from '@/kit/classNames';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { toast } from '@/kit/dialogs/toast';
import { Spinner } from '@/kit/status/Loading';
import { useSecondsSince } from '@/kit/useSecondsSince';
import { infiniteTalkModel } from '@/models/video/infiniteTalk';
import { klingLipSyncModels } from '@/models/video/upstreamModels';
import { canRestoreSpoken, restoreAvatarFromHistory } from '../model/history';
import {
  isLongVoice,
  knownFaces,
  kouboChosenRoute,
  longestSegmentSec,
  longestVoiceSec,
  willAutoIdentifyFaces,
} from '../model/predicates';
import { kouboSegmentFailureNote } from '../model/statusTexts';
import type { KouboRoute, KouboState } from '../records';
import { useFaceIdentifyStatus } from '../stages/avatar/faces';
import { FinalVideoPlayer } from '../workbench/FinalVideoPlayer';
import {
  patchKoubo,
  patchMaterials,
  patchParams,
  useKoubo,
  useKouboNode,
  wholeKoubo,
} from '../workbench/kouboState';
import {
  avatarRefDrivesMaterials,
  KouboAvatarLibraryButton,
  KouboSelectedAvatarCard,
} from './LibraryPresenter';
import { extractAudioTrack, measureFilm, storeMaterial, storePresenterFilm } from './materials';
import styles from './steps.module.css';
import { Versions } from './Versions';
import {
  EarlierVoice,
  Failure,
  KouboErrorBanner,
  KouboMediaField,
  KouboStepHeader,
  Section,
  StageRun,
  StaleNotice,
} from './widgets';

const routes = [
  { value: 'infinitetalk', label: '图片生成' },
  { value: 'lipsync', label: '视频生成' },
] as const;

const speakingModels = { infinitetalk: infiniteTalkModel, lipsync: klingLipSyncModels.lipsync };

const longestMinutes = Math.floor(longestVoiceSec / 60);
const filmHint =
  `出镜视频 2–60 秒 · 素材短于配音时会自动循环铺长 · 配音超过 ${longestSegmentSec} 秒会自动分段生成再拼接，` +
  `最长约 ${longestMinutes} 分钟（接缝处画面会跳一下） · 以上两种情况之外需先识别并选择人脸 · 素材越长，成片画面重复得越不明显`;

/** A film's length is known a moment after it was chosen. It is written only while that film is still the one. */
function useMeasuredFilm(nodeId: string) {
  const { sourceVideo, sourceVideoSec } = useKoubo(({ materials }) => materials);
  useEffect(() => {
    if (!sourceVideo || sourceVideoSec) return;
    void measureFilm(sourceVideo).then(seconds => {
      if (!seconds) return;
      patchKoubo(nodeId, ({ materials }) =>
        materials.sourceVideo === sourceVideo && !materials.sourceVideoSec
          ? { materials: { ...materials, sourceVideoSec: seconds } }
          : undefined,
      );
    });
  }, [nodeId, sourceVideo, sourceVideoSec]);
}

/** The film's own sound as the voice. */
function VoiceOfFilm({ sourceVideo }: { sourceVideo: string }) {
  const nodeId = useKouboNode();
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  async function extract() {
    setBusy(true);
    setError('');
    try {
      const uploadedAudio = await extractAudioTrack(sourceVideo);
      patchKoubo(nodeId, ({ materials, params }) => ({
        materials: { ...materials, uploadedAudio },
        params: { ...params, voice: { ...params.voice, origin: 'upload' } },
      }));
      toast.success('原声已取出，请在「配音」里确认这段音频');
    } catch (failure) {
      setError(errorMessage(failure, '提取失败'));
    } finally {
      setBusy(false);
    }
  }
  return (
    <div className={styles.row}>
      <Button variant="secondary" size="sm" disabled={isBusy} onClick={() => void extract()}>
        {isBusy ? '提取中…' : '用这段视频的原声作配音'}
      </Button>
      <Failure text={error} />
    </div>
  );
}

function Material({ route }: { route: KouboRoute }) {
  const nodeId = useKouboNode();
  const { portraitImage, sourceVideo } = useKoubo(({ materials }) => materials);
  const isRunning = useKoubo(({ stages }) => stages.avatar.status === 'running');
  if (route === 'infinitetalk') {
    return (
      <KouboMediaField
        label="人像图"
        kind="image"
        placeholder="粘贴公网图片地址，或点击右侧选择本地文件"
        value={portraitImage}
        disabled={isRunning}
        store={file => storeMaterial(file, 'image')}
        onChange={address => patchMaterials(nodeId, { portraitImage: address })}
      />
    );
  }
  return (
    <>
      <KouboMediaField
        label="出镜视频"
        kind="video"
        placeholder="粘贴公网视频地址，或点击右侧选择本地文件"
        value={sourceVideo}
        disabled={isRunning}
        store={storePresenterFilm}
        onChange={address => patchMaterials(nodeId, { sourceVideo: address, sourceVideoSec: undefined })}
      />
      <small>{filmHint}</small>
      {sourceVideo && <VoiceOfFilm sourceVideo={sourceVideo} />}
    </>
  );
}

/** Who of those in the film is to speak. */
function Faces() {
  const nodeId = useKouboNode();
  const state = useKoubo(wholeKoubo);
  const { sourceVideo } = state.materials;
  const search = useFaceIdentifyStatus(nodeId, sourceVideo);
  const { faces, faceId: chosenId } = knownFaces(state) ?? {};
  if (!sourceVideo) return null;
  if (willAutoIdentifyFaces(state)) {
    return (
      <div className={styles.section}>
        <small>这一轮会自动识别人脸，不需要手动选择。</small>
      </div>
    );
  }

  const choose = (faceId: string) =>
    patchKoubo(nodeId, ({ params }) => {
      const lipsync = params.avatar?.lipsync;
      return (
        lipsync && { params: { ...params, avatar: { ...params.avatar, lipsync: { ...lipsync, faceId } } } }
      );
    });
  const isSearching = search?.state === 'running';
  return (
    <Section title="选择人脸">
      <div className={styles.row}>
        <Button
          variant="secondary"
          // A search takes the choice of a face away, and the film that is being made would be outdated when it comes.
          disabled={isSearching || state.stages.avatar.status === 'running'}
          iconLeft={isSearching && <Spinner size={14} />}
          onClick={() => sendWindowEvent('koubo-identify-faces', { nodeId })}
        >
          {isSearching ? '识别中…' : faces ? '重新识别' : '识别人脸'}
        </Button>
        {search?.state === 'error' && <Failure text={search.error} />}
        {faces?.length === 0 && <small>这段视频里没有认出人脸，请换一段单人正脸的素材。</small>}
      </div>
      {faces && faces.length > 0 && (
        <div className="cx-wrap">
          {faces.map(({ faceId, faceImageUrl }, index) => {
            const isChosen = faceId === chosenId;
            return (
              <button
                key={faceId}
                type="button"
                aria-pressed={isChosen}
                aria-label={`第 ${index + 1} 张脸`}
                className={classNames(styles.face, isChosen && styles.chosen)}
                onClick={() => choose(faceId)}
              >
                <img className="cx-cover" src={faceImageUrl} alt="" />
                {isChosen && <Check size={14} aria-hidden />}
              </button>
            );
          })}
        </div>
      )}
    </Section>
  );
}

const partTexts = { pending: '等待', running: '生成中', done: '完成', error: '失败' } as const;

function Running({ state }: { state: KouboState }) {
  const { startedAt, segments } = state.stages.avatar;
  const seconds = useSecondsSince(startedAt);
  const note = kouboSegmentFailureNote(state);
  return (
    <div className={styles.row}>
      <span>{`已用 ${formatPlayTime(seconds)}`}</span>
      {segments && segments.segments.length > 1 && (
        <small>
          {segments.segments.map(({ index, status }) => `第 ${index + 1} 段${partTexts[status]}`).join(' · ')}
        </small>
      )}
      {note && <small className={styles.warning}>{note}</small>}
    </div>
  );
}

/** Who speaks, and how his film is made. */
export function KouboAvatarStep() {
  const nodeId = useKouboNode();
  const state = useKoubo(wholeKoubo);
  useMeasuredFilm(nodeId);
  const route = kouboChosenRoute(state);
  const { status, output } = state.stages.avatar;
  const isLong = isLongVoice(state.stages.voice.output?.durationSec ?? 0);
  return (
    <>
      <KouboStepHeader stage="avatar" title="数字人" sub="让人像或出镜视频说出这段配音" />
      <KouboErrorBanner stage="avatar" />
      <StaleNotice
        stage="avatar"
        what="配音、素材或出镜方式改动过，当前视频可能与之不一致。"
        kept="旧视频仍可播放和使用，重新生成后才会覆盖。"
      />
      <Section title="出镜方式">
        <SegmentedControl
          aria-label="出镜方式"
          value={route}
          options={routes}
          onChange={value => patchParams(nodeId, 'avatar', { route: value })}
        />
        {avatarRefDrivesMaterials(state) ? (
          <KouboSelectedAvatarCard
            disabled={status === 'running'}
            onUseOwn={() =>
              patchKoubo(nodeId, ({ avatarRef }) => ({
                avatarRef: avatarRef && { ...avatarRef, isLeft: true },
              }))
            }
          />
        ) : (
          <>
            <KouboAvatarLibraryButton disabled={status === 'running'} />
            <Material route={route} />
          </>
        )}
      </Section>
      {route === 'lipsync' && <Faces />}
      {route === 'lipsync' && isLong && (
        <Section title="分段方式">
          <SegmentedControl
            aria-label="分段方式"
            value={state.lipsyncMode ?? 'parallel'}
            options={[
              { value: 'parallel', label: '几段同时生成' },
              { value: 'serial', label: '一段一段生成' },
            ]}
            onChange={lipsyncMode => patchKoubo(nodeId, () => ({ lipsyncMode }))}
          />
        </Section>
      )}
      <EarlierVoice />
      <StageRun stage="avatar" price={{ modelId: speakingModels[route], taskType: 'DIGITAL_HUMAN' }} />
      {status === 'running' && <Running state={state} />}
      {output && (
        <Section title="当前视频">
          <div className={styles.film}>
            <FinalVideoPlayer url={output.videoUrl} />
          </div>
        </Section>
      )}
      <Versions
        versions={state.avatarHistory?.filter(({ videoUrl }) => videoUrl !== output?.videoUrl)}
        canRestore={canRestoreSpoken(state)}
        restore={restoreAvatarFromHistory}
      >
        {({ videoUrl }) => <FinalVideoPlayer url={videoUrl} />}
      </Versions>
    </>
  );
}
