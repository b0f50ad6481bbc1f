import { useRef, useState } from 'react';
import { checkPicture } from '@/canvas/view/import/inspectFile';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { isWebAddress } from '@/common/webAddress';
import { drafts, useDraft } from '@/kit/drafts';
import { uploadAvatarLocalFile } from '../../clips/uploads';
import { referenceRefused } from '../portraits/runPortraits';
import type { PortraitForm } from '../records';
import { hostReference } from '../services';

/** The task of the main button. */
export type PrimaryMode = 'generate' | 'use-ref' | 'disabled';

export function primaryModeOf({ description, refUrl }: PortraitForm): PrimaryMode {
  if (description.trim()) return 'generate';
  return refUrl ? 'use-ref' : 'disabled';
}

/** The changed form. Another reference shows another person, and its portrait is no new look of the one before. */
function changedForm(form: PortraitForm, changes: Partial<PortraitForm>): PortraitForm {
  const { refUrl, restyle, ...changed } = { ...form, ...changes };
  const isSamePerson = refUrl === form.refUrl || changes.restyle !== undefined;
  return { ...changed, ...(refUrl && { refUrl }), ...(isSamePerson && restyle && { restyle }) };
}

/** The studio's form, with what stands in its way. */
export function usePortraitForm(initial: PortraitForm) {
  const place = `portraits/${initial.refUrl ?? ''}${initial.description}`;
  const [form, setForm] = useDraft(place, initial);
  const [error, setError] = useState('');
  const [isStoring, setStoring] = useState(false);
  /** The kept portrait that the reference is. */
  const [refImageId, setRefImageId] = useState<string>();
  /** Marks the last reference that was asked for: an earlier one that arrives after it is dropped. */
  const storing = useRef<symbol>(undefined);

  function change(changes: Partial<PortraitForm>, studioImageId?: string) {
    if (changes.refUrl && !isWebAddress(changes.refUrl)) return setError(referenceRefused);
    if ('refUrl' in changes && changes.refUrl !== form.refUrl) setRefImageId(studioImageId);
    if ('description' in changes) setError('');
    // Words that were typed while a reference was on its way stay.
    setForm(latest => changedForm(latest, changes));
  }

  async function takeReference(address: Promise<string>, failure: string) {
    const turn = Symbol();
    storing.current = turn;
    setError('');
    setStoring(true);
    try {
      const refUrl = await address;
      if (storing.current === turn) change({ refUrl });
    } catch (reason) {
      if (storing.current === turn) setError(maskSecrets(errorMessage(reason, failure)));
    } finally {
      if (storing.current === turn) setStoring(false);
    }
  }

  return {
    form,
    error,
    setError,
    isStoring,
    refImageId,
    change,
    /** Forgets the draft: the order is in the history, and the next opening begins anew. */
    sent: () => drafts.remove(place),
    uploadReference: (file: File) =>
      takeReference(
        checkPicture(file).then(() => uploadAvatarLocalFile(file, 'image')),
        '上传失败',
      ),
    pickReference(address: string, studioImageId?: string) {
      if (isWebAddress(address)) change({ refUrl: address }, studioImageId);
      else void takeReference(hostReference(address), '参考图上传失败');
    },
  };
}
