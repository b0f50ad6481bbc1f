import { useEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { useDraft } from '@/kit/drafts';
import { Modal } from '@/kit/overlays/Modal';
import { getImageNaturalSize } from '@/storage/media/naturalSize';
import type { AvatarRecord, RestyleKind } from '../../records';
import { restyleImageOf } from '../../restyling';
import { defaultPortraitParams, fittingRatio, type StudioModel } from '../portraits/options';
import { restyleBusy } from '../portraits/runPortraits';
import type { PortraitParams, StartOutcome } from '../records';
import { useIsRestyling } from '../services';
import { composeDescription, describeRestyle, restyleGroups, tagTexts } from '../vocabulary/tags';
import { type ChosenTags, neutralStyle } from '../vocabulary/vocabulary';
import { RestyleKinds } from './RestyleKinds';
import { RestyleLook } from './RestyleLook';
import styles from './restyle.module.css';

export interface RestyleOrder {
  kinds: RestyleKind[];
  description: string;
  params: PortraitParams;
}

interface RestyleDialogProps {
  avatar: AvatarRecord;
  models: readonly StudioModel[];
  onSubmit(order: RestyleOrder): StartOutcome;
  onClose(): void;
}

interface Look {
  kinds: RestyleKind[];
  description: string;
  /** The sentence that the tags have written. One that the user has changed is never written over. */
  written: string;
  chosen: ChosenTags;
}

/** The words and choices of the user for the new look. */
export interface RestyleDraft extends Look {
  params: PortraitParams;
}

const noLook: Look = { kinds: [], description: '', written: '', chosen: {} };

const steps = [
  { title: '选择方向', subtitle: '换动作，或换服装与背景' },
  { title: '描述造型', subtitle: '写一句话，或点选标签' },
];

/** The words as they are sent: tags that the text names already aren't said again. */
function describeLook({ kinds, description, chosen }: RestyleDraft): string {
  const tags = tagTexts(chosen, restyleGroups(kinds)).filter(tag => !description.includes(tag));
  return composeDescription(neutralStyle, description, tags);
}

function blockingHint(kinds: readonly RestyleKind[], look: string, isBusy: boolean): string {
  if (isBusy) return restyleBusy;
  if (kinds.length === 0) return '请返回上一步选择延展方向。';
  return look ? '' : '请填写描述，或在右侧选择标签。';
}

/** Draws an existing digital human anew: the same person in another pose, other clothes or elsewhere. */
export function RestyleDialog({ avatar, models, onSubmit, onClose }: RestyleDialogProps) {
  const [step, setStep] = useState(0);
  const [chosen, choose, settle] = useDraft(`restyle/${avatar.id}`, noLook);
  const [params, setParams] = useState(() => defaultPortraitParams(models));
  const draft = { ...chosen, params };
  const [hasOwnRatio, setOwnRatio] = useState(false);
  const [refusal, setRefusal] = useState('');
  const isBusy = useIsRestyling(avatar.id);
  const imageUrl = restyleImageOf(avatar);
  const look = describeLook(draft);
  const blocking = blockingHint(draft.kinds, look, isBusy);

  useEffect(() => {
    if (!imageUrl || hasOwnRatio) return;
    let isCurrent = true;
    void getImageNaturalSize(imageUrl).then(size => {
      if (!isCurrent || !size) return;
      setParams(now => ({ ...now, ratio: fittingRatio(size.width, size.height) }));
    });
    return () => {
      isCurrent = false;
    };
  }, [imageUrl, hasOwnRatio]);

  function change({ params: next = params, ...changes }: Partial<RestyleDraft>) {
    setRefusal('');
    if (next.ratio !== params.ratio) setOwnRatio(true);
    setParams(next);
    choose(now => ({ ...now, ...changes }));
  }

  /** What the tags have written is about what changes. */
  function chooseKinds(kinds: RestyleKind[]) {
    const isWritten = draft.written !== '' && draft.description === draft.written;
    const written = describeRestyle(kinds, draft.chosen);
    change({ kinds, ...(isWritten && { description: written, written }) });
  }

  function submit() {
    if (blocking) return;
    const outcome = onSubmit({ kinds: draft.kinds, description: look, params });
    if (outcome.ok) settle();
    else setRefusal(outcome.message);
  }

  return (
    <Modal
      open
      sub
      keepsTexts
      title="换造型"
      width={step === 0 ? 640 : 960}
      height={step === 0 ? undefined : 700}
      classNames={{ body: styles.body }}
      onClose={onClose}
      footer={
        step === 0 ? (
          <Button disabled={draft.kinds.length === 0} onClick={() => setStep(1)}>
            下一步
          </Button>
        ) : (
          <div className="cx-row cx-grow">
            <span role="status" className="cx-second cx-grow">
              {refusal || blocking}
            </span>
            <Button variant="ghost" onClick={() => setStep(0)}>
              上一步
            </Button>
            <Button generates disabled={blocking !== ''} onClick={submit}>
              生成
            </Button>
          </div>
        )
      }
    >
      <ol className={styles.steps}>
        {steps.map(({ title, subtitle }, index) => (
          <li key={title} aria-current={index === step ? 'step' : undefined}>
            <b>{index + 1}</b>
            <span>
              {title}
              <small>{subtitle}</small>
            </span>
          </li>
        ))}
      </ol>
      {step === 0 ? (
        <RestyleKinds avatar={avatar} kinds={draft.kinds} onChange={chooseKinds} />
      ) : (
        <RestyleLook avatar={avatar} models={models} draft={draft} onChange={change} />
      )}
    </Modal>
  );
}
