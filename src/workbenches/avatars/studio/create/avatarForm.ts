import { type AvatarDriver, avatarDriverOf } from '../../drivers';
import {
  freeAvatarName,
  isAvatarNameTaken,
  maxNameLength,
  nameTakenMessage,
  normalizeAvatarName,
} from '../../names';
import type { PendingClipRequest } from '../../records';
import { sampleScriptOf } from '../../sampleScripts';
import type { AvatarPreset } from '../records';
import { driverResolution } from './DriverField';

export interface AvatarForm {
  name: string;
  voiceId: string;
  driver: AvatarDriver;
  motion: string;
  resolution: string;
}

/** A name that the preset has from another digital human gets a number. */
export const avatarFormOf = (
  { name, voiceId = '', driver, motion = '' }: AvatarPreset,
  named: readonly { name: string }[],
): AvatarForm => ({
  name: name
    ? freeAvatarName(
        name,
        named.map(other => other.name),
      )
    : '',
  voiceId,
  driver: avatarDriverOf(driver),
  motion,
  resolution: '720p',
});

/** The user's text about what is still missing; empty when the digital human can be made. */
export function avatarFormProblem(
  { name: typed, voiceId }: Pick<AvatarForm, 'name' | 'voiceId'>,
  named: Parameters<typeof isAvatarNameTaken>[1],
): string {
  const name = normalizeAvatarName(typed);
  if (!name) return '请填写数字人名称';
  if (name.length > maxNameLength) return `名称最多 ${maxNameLength} 个字`;
  if (isAvatarNameTaken(name, named)) return nameTakenMessage;
  return voiceId ? '' : '请选择声音';
}

/** The order for a clip in which the portrait reads the sample script of its voice. */
export function clipRequestOf(form: AvatarForm, { imageUrl, lineage }: AvatarPreset): PendingClipRequest {
  const { voiceId, driver } = form;
  const motion = driver.supportsMotion && form.motion.trim();
  const resolution = driverResolution(driver, form.resolution);
  return {
    name: normalizeAvatarName(form.name),
    voiceId,
    coverUrl: imageUrl,
    input: {
      originKind: 'image',
      originUrl: imageUrl,
      voiceId,
      script: sampleScriptOf(voiceId, driver.maxAudioSec),
      driver: driver.id,
      ...(motion && { motion }),
      ...(resolution && { resolution }),
    },
    ...(lineage && { lineage }),
  };
}
