import { useRef, useState } from 'react';
import { TextModelPopover } from '@/generation/panels/TextModelPopover';
import { useTextModelChoice } from '@/generation/panels/textModelChoice';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { Modal } from '@/kit/overlays/Modal';
import { MediaTile } from '@/library/pane/MediaTile';
import { kouboVoiceModel } from '../../../koubo/stages/services';
import { AvatarVoicePicker } from '../../clips/AvatarVoicePicker';
import { maxNameLength } from '../../names';
import type { PendingClipRequest } from '../../records';
import { useAvatars, usePendingClips } from '../../services';
import { readableFailure } from '../readableFailure';
import type { AvatarPreset } from '../records';
import { polishStudioText, suggestAvatarName } from '../texts/studioTexts';
import { TextPolishControl } from '../texts/TextPolishControl';
import { type AvatarForm, avatarFormOf, avatarFormProblem, clipRequestOf } from './avatarForm';
import styles from './create.module.css';
import { DriverField } from './DriverField';

interface CreateAvatarFromPortraitDialogProps {
  preset: AvatarPreset;
  /** The portrait's description, from which a name is thought of. */
  description: string;
  onSubmit(request: PendingClipRequest): void;
  onClose(): void;
}

const namingFailed = '没有想出合适的名字，请再试一次';

/** Gives a portrait a name and a voice: then it is a digital human. */
export function CreateAvatarFromPortraitDialog(props: CreateAvatarFromPortraitDialogProps) {
  const { preset, description, onSubmit, onClose } = props;
  const [isNaming, setNaming] = useState(false);
  const [namingError, setNamingError] = useState('');
  const isSubmitted = useRef(false);
  const naming = useTextModelChoice('avatarNaming');
  const avatars = useAvatars();
  const making = usePendingClips().flatMap(({ id, status, request }) =>
    status === 'done' ? [] : { id, name: request.name },
  );
  const named = [...avatars, ...making];
  const [form, setForm] = useState(() => avatarFormOf(preset, named));
  const { name, voiceId, driver, motion, resolution } = form;
  const problem = avatarFormProblem(form, named);
  const change = (changes: Partial<AvatarForm>) => setForm(now => ({ ...now, ...changes }));

  /** Fills in a model's answer. Fields that the user has typed into since the question stay. */
  const answer = (changes: Pick<Partial<AvatarForm>, 'name' | 'motion'>) =>
    setForm(now => ({
      ...now,
      ...(now.name === name && changes.name && { name: changes.name }),
      ...(now.motion === motion && changes.motion && { motion: changes.motion }),
    }));

  async function suggest() {
    if (isNaming) return;
    setNaming(true);
    setNamingError('');
    try {
      const wantMotion = driver.supportsMotion;
      const suggestion = await suggestAvatarName({ description, wantMotion }, naming.modelId);
      if (suggestion) answer(suggestion);
      else setNamingError(namingFailed);
    } catch (error) {
      setNamingError(`${namingFailed}（${readableFailure(error)}）`);
    } finally {
      setNaming(false);
    }
  }

  function submit() {
    if (problem || isSubmitted.current) return;
    isSubmitted.current = true;
    onSubmit(clipRequestOf(form, preset));
  }

  return (
    <Modal
      open
      sub
      title="生成数字人"
      width={760}
      classNames={{ body: styles.body }}
      initialFocus="input"
      onClose={onClose}
      footer={
        <div className="cx-row cx-grow">
          <span role="status" className="cx-second cx-grow">
            {problem}
          </span>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button generates disabled={problem !== ''} onClick={submit}>
            生成
          </Button>
        </div>
      }
    >
      <div className={styles.portrait}>
        <MediaTile isPublic type="image" url={preset.imageUrl} />
      </div>
      <div className={styles.fields}>
        <div className={`cx-row cx-wrap ${styles.naming}`}>
          <TextModelPopover
            {...naming}
            label="一键生成名称简介"
            modelLabel="起名模型"
            actionLabel="开始生成"
            modelAriaLabel="起名用的文本模型"
            priceModelId={naming.modelId}
            variant="ghost"
            placement="bottom"
            busy={isNaming}
            onRun={() => void suggest()}
          />
          {namingError && <span role="alert">{namingError}</span>}
        </div>
        <div className={styles.pair}>
          <div className={styles.field}>
            <span>名称 *</span>
            <TextField
              aria-label="数字人名称"
              placeholder="比如：主持人阿水"
              maxLength={maxNameLength}
              value={name}
              onChange={text => change({ name: text })}
            />
          </div>
          <div className={styles.field}>
            <span>
              声音 *
              <PriceTag modelId={kouboVoiceModel} taskType="TXT2AUDIO" />
            </span>
            <AvatarVoicePicker value={voiceId} onChange={voice => change({ voiceId: voice })} />
          </div>
        </div>
        <DriverField
          driver={driver}
          voiceId={voiceId}
          motion={motion}
          resolution={resolution}
          onDriverChange={chosen => change({ driver: chosen })}
          onMotionChange={text => change({ motion: text })}
          onResolutionChange={chosen => change({ resolution: chosen })}
        />
        {driver.supportsMotion && (
          <TextPolishControl
            disabled={!motion.trim()}
            onPolish={async model => answer({ motion: await polishStudioText('motion', motion, model) })}
          />
        )}
      </div>
    </Modal>
  );
}
