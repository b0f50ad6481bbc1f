import { useState } from 'react';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { miniMaxLabelOf } from '@/console/model/voices/providerVoices';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import { Banner } from '@/kit/status/Banner';
import { Spinner } from '@/kit/status/Loading';
import { useSecondsSince } from '@/kit/useSecondsSince';
import { MediaTile } from '@/library/pane/MediaTile';
import { humanizeErrorText } from '@/models/errors/errorText';
import { infiniteTalkModel } from '@/models/video/infiniteTalk';
import { klingLipSyncModels } from '@/models/video/upstreamModels';
import { WayOutButton } from '@/workbenches/frame/WayOutButton';
import { isLongVoice, kouboChosenRoute } from '../../../koubo/model/predicates';
import { noFaceChosen } from '../../../koubo/model/readiness';
import { kouboSegmentFailureNote } from '../../../koubo/model/statusTexts';
import type { KouboState } from '../../../koubo/records';
import { FinalVideoPlayer } from '../../../koubo/workbench/FinalVideoPlayer';
import { useAvatars } from '../../services';
import { StudioPriceEstimate } from '../../studio/prices/StudioPriceEstimate';
import { readableFailure } from '../../studio/readableFailure';
import { videoJobRunner } from '../jobs/services';
import styles from './maker.module.css';
import { RunningNote } from './RunningNote';
import type { MakerStepProps } from './VideoMakerDialog';

/** How a long voice is spoken: its pieces at the same time, or one after the other. */
function LipsyncSplitModeChoice({
  state,
  disabled,
  onChange,
}: {
  state: KouboState;
  disabled: boolean;
  onChange(mode: 'parallel' | 'serial'): void;
}) {
  const isLong = isLongVoice(state.stages.voice.output?.durationSec ?? 0);
  if (kouboChosenRoute(state) !== 'lipsync' || !isLong) return null;
  return (
    <>
      <SegmentedControl
        size="sm"
        aria-label="切段方式"
        value={state.lipsyncMode ?? 'parallel'}
        options={[
          { value: 'parallel', label: '同时生成（更快）', disabled },
          { value: 'serial', label: '逐段生成（更稳）', disabled },
        ]}
        onChange={onChange}
      />
      <small>同时生成更快；如果多次失败，可改为逐段生成</small>
    </>
  );
}

function Running({ job, state, onRunInBackground }: MakerStepProps) {
  const seconds = useSecondsSince(state.stages.avatar.startedAt);
  const note = kouboSegmentFailureNote(state);
  return (
    <>
      <span className={styles.row}>
        <Spinner size={16} />
        {`数字人视频生成中 · 已用 ${formatPlayTime(seconds)}${note ? ` · ${note}` : ''}`}
      </span>
      <span className={styles.row}>
        <RunningNote id={job.id} stage="avatar" />
        <Button onClick={onRunInBackground}>后台生成</Button>
      </span>
      <small>生成需要较长时间，可点击「后台生成」关闭窗口，完成后在「成片」中查看</small>
    </>
  );
}

const needsFace = '这段配音比数字人的出镜视频还短，需要先选脸：请把文案写长一点，或到口播工作台里生成';

function Status(props: MakerStepProps & { isStarting: boolean; onGenerate(): void }) {
  const { job, state, isStarting, onGenerate } = props;
  const { avatar, voice } = state.stages;
  const splitMode = (
    <LipsyncSplitModeChoice
      state={state}
      disabled={isStarting}
      onChange={mode => videoJobRunner.setLipsyncMode(job.id, mode)}
    />
  );
  if (avatar.status === 'running') return <Running {...props} />;
  if (avatar.status === 'done' && avatar.output) {
    const seconds = avatar.startedAt ? (avatar.updatedAt - avatar.startedAt) / 1000 : 0;
    const took = seconds > 0 ? `（用时 ${formatPlayTime(seconds)}）` : '';
    return <Banner variant="ok">{`数字人视频已生成${took}，左侧可预览；点「下一步」合成成片`}</Banner>;
  }
  if (avatar.status === 'error') {
    return (
      <>
        <Banner
          variant="err"
          action={
            <>
              <Button size="sm" loading={isStarting} onClick={onGenerate}>
                重试
              </Button>
              <WayOutButton error={avatar.error} />
            </>
          }
        >
          {humanizeErrorText(avatar.error ?? '')}
        </Banner>
        {splitMode}
      </>
    );
  }
  const reason = videoJobRunner.avatarBlock(job.id);
  if (reason) {
    return (
      <>
        <Banner variant="warn">{reason === noFaceChosen ? needsFace : reason}</Banner>
        <Button disabled>生成数字人视频</Button>
      </>
    );
  }
  if (videoJobRunner.existingAvatarVideo(job.id)) {
    return (
      <Banner
        variant="ok"
        action={
          <Button size="sm" loading={isStarting} onClick={onGenerate}>
            直接用这条
          </Button>
        }
      >
        该数字人已用这段配音生成过视频，可直接使用，不重复计费
      </Banner>
    );
  }
  const seconds = voice.output?.durationSec ?? 0;
  return (
    <>
      <span className={styles.row}>
        <Button generates loading={isStarting} onClick={onGenerate}>
          生成数字人视频
        </Button>
        <StudioPriceEstimate
          hideLabel
          modelId={kouboChosenRoute(state) === 'lipsync' ? klingLipSyncModels.lipsync : infiniteTalkModel}
          taskType="DIGITAL_HUMAN"
          multiplier={Math.ceil(seconds)}
          unitNote={`按配音 ${formatPlayTime(seconds)} 计`}
        />
      </span>
      {splitMode}
      <small>按数字人底片对口型，使用上一步的配音。生成需要较长时间，会产生费用</small>
    </>
  );
}

/** The digital human says the words. */
export function AvatarStep(props: MakerStepProps) {
  const { job, state } = props;
  const avatars = useAvatars();
  const [isStarting, setStarting] = useState(false);
  const [error, setError] = useState('');
  const { avatar: stage, voice, script } = state.stages;
  const avatar = avatars.find(({ id }) => id === job.avatarId);
  const film = stage.status === 'done' ? stage.output?.videoUrl : undefined;

  async function generate() {
    if (isStarting) return;
    setStarting(true);
    setError('');
    try {
      setError((await videoJobRunner.runAvatar(job.id)).blocked ?? '');
    } catch (failure) {
      setError(readableFailure(failure));
    } finally {
      setStarting(false);
    }
  }
  return (
    <div className={styles.sides}>
      <div className={styles.frame}>
        {film ? (
          <FinalVideoPlayer url={film} />
        ) : avatar ? (
          <MediaTile isPublic type="image" url={avatar.imageUrl} />
        ) : (
          '数字人已删除'
        )}
      </div>
      <div className={styles.form}>
        <span className={styles.label}>数字人</span>
        <Select
          aria-label="数字人"
          placeholder="已删除的数字人"
          disabled={stage.status === 'running'}
          value={avatar?.id}
          options={avatars.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={id => {
            const chosen = avatars.find(other => other.id === id);
            if (chosen) videoJobRunner.switchAvatar(job.id, chosen);
          }}
        />
        {voice.output && (
          <>
            <span className={styles.label}>配音</span>
            <span>
              {[miniMaxLabelOf(state.params.voice.voiceId), formatPlayTime(voice.output.durationSec)]
                .filter(Boolean)
                .join(' · ')}
            </span>
            <p className={styles.script}>{script.output?.text}</p>
          </>
        )}
        <Status
          {...props}
          isStarting={isStarting && stage.status !== 'running'}
          onGenerate={() => void generate()}
        />
        {error && (
          <small role="alert" className={styles.error}>
            {error}
          </small>
        )}
      </div>
    </div>
  );
}
