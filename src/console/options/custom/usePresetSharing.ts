import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { toast } from '@/kit/dialogs/toast';
import type { CustomOption } from '@/storage/presets/customOptions';
import { customOptionsManager } from '@/storage/services';
import type { PresetModule } from '../dock/modules';
import { availablePlaza, usePlazaFavorites } from '../favorites/plazaFavorites';
import type { PlazaClient, PlazaWork } from '../plaza';
import { bumpCustomOptions } from '../sources/optionSources';
import { loadFreeWorkStatuses, resubmitPresetToPlaza, sharePresetToPlaza, withPresentWork } from './share';

export interface PresetSharing {
  /** The preset on its way to the plaza. */
  sharingId: string | null;
  /** The plaza's review of a shared preset; nothing for one that isn't shared. */
  reviewOf(preset: CustomOption): PlazaWork | undefined;
  /** Hands a preset in, or a shared one in again. */
  share(preset: CustomOption): Promise<void>;
}

/**
 * The preset on its way to the plaza. The panel may be closed and opened again meanwhile, so this stands outside of it.
 */
const useSharingId = create<string | null>(() => null);

async function handIn(preset: CustomOption, module: PresetModule, plaza: PlazaClient): Promise<void> {
  const { id, name, sharedTemplateId } = preset;
  try {
    const work = sharedTemplateId
      ? await resubmitPresetToPlaza(preset, module, sharedTemplateId, plaza)
      : await sharePresetToPlaza(preset, module, plaza);
    if (!sharedTemplateId) await customOptionsManager.markShared(id, work.id);
    if (work.review_status === 'approved') toast.success(`「${name}」已通过审核并上架`);
    else if (work.review_status === 'rejected') toast.warning(`「${name}」未通过审核`);
    else toast.success(`「${name}」已${sharedTemplateId ? '重新' : ''}提交审核`);
  } catch (error) {
    toast.failure(sharedTemplateId ? '重新提交失败' : '分享失败', error);
  }
}

/** Lets the user share presets; nothing without a marketplace. */
export function usePresetSharing(
  module: PresetModule,
  presets: readonly CustomOption[],
): PresetSharing | undefined {
  const plaza = usePlazaFavorites(({ enabled }) => enabled) ? availablePlaza() : undefined;
  const sharingId = useSharingId();
  const [works, setWorks] = useState<PlazaWork[]>();
  const needsReviews = sharingId === null && presets.some(preset => preset.sharedTemplateId);

  useEffect(() => {
    if (!plaza || !needsReviews) return;
    let isCurrent = true;
    loadFreeWorkStatuses(plaza).then(
      loaded => isCurrent && setWorks(loaded),
      // When the list can't be loaded, shared presets count as under review.
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [plaza, needsReviews]);

  if (!plaza) return undefined;
  return {
    sharingId,
    reviewOf(preset) {
      const { sharedTemplateId: id } = withPresentWork(preset, works);
      return id ? (works?.find(work => work.id === id) ?? { id, review_status: 'pending' }) : undefined;
    },
    async share(preset) {
      if (useSharingId.getState()) return toast.warning('另一个预设正在提交，请稍后再分享');
      useSharingId.setState(preset.id, true);
      // The reviews are read anew when the preset has been handed in.
      setWorks(undefined);
      await handIn(withPresentWork(preset, works), module, plaza);
      await bumpCustomOptions();
      useSharingId.setState(null, true);
    },
  };
}
