import { isWebAddress } from '@/common/webAddress';
import { checkPresenterVideoLength } from '@/models/video/presenterVideo';
import { maxNameLength, nameTakenMessage, normalizeAvatarName } from '../../names';
import type { AvatarRecord, PendingClipRequest } from '../../records';
import { sampleScriptOf } from '../../sampleScripts';

/** The form for a digital human from a film. Addresses are public. */
export interface VideoAvatarForm {
  name: string;
  voiceId: string;
  videoUrl: string;
  coverUrl: string;
  /** Seconds; 0 when they couldn't be measured. */
  videoSec: number;
  /** The film of which a digital human was made last. */
  usedFilm?: string;
}

export const emptyFilmForm: VideoAvatarForm = {
  name: '',
  voiceId: '',
  videoUrl: '',
  coverUrl: '',
  videoSec: 0,
};

/** Why it can't be started yet, as the user reads it; empty when it can. */
export function validateVideoAvatarForm(
  { name, voiceId, videoUrl, coverUrl, videoSec }: VideoAvatarForm,
  isNameTaken: boolean,
): string {
  if (!videoUrl) return '还没有出镜视频，请选择一个本地文件。';
  if (!isWebAddress(videoUrl)) {
    return '出镜视频要用公网地址（http/https），服务器无法读取本机路径。';
  }
  if (!(videoSec > 0)) return '量不出这段视频的时长。请换一段视频，或重新选一次。';
  const badLength = checkPresenterVideoLength(videoSec);
  if (badLength) return badLength;
  if (!coverUrl) return '封面还没取好，请重新选择一次视频。';
  if (!isWebAddress(coverUrl)) return '封面要用公网地址（http/https）。本地文件请用上方的选择按钮上传。';
  const { length } = normalizeAvatarName(name);
  if (length === 0) return '还没给数字人起名字。';
  if (length > maxNameLength) return `名字最多 ${maxNameLength} 个字。`;
  if (isNameTaken) return nameTakenMessage;
  if (!voiceId) return '还没选音色。选一个，底片就用它来读台词。';
  return sampleScriptOf(voiceId).trim() ? '' : '这个音色没有试读台词，请换一个音色。';
}

export const filmRequestOf = ({
  name,
  voiceId,
  videoUrl,
  coverUrl,
  videoSec,
}: VideoAvatarForm): PendingClipRequest => ({
  name: normalizeAvatarName(name),
  voiceId,
  coverUrl,
  input: {
    originKind: 'video',
    originUrl: videoUrl,
    ...(videoSec > 0 && { originSec: videoSec }),
    voiceId,
    script: sampleScriptOf(voiceId),
  },
});

/** Whether its film is known, so that another digital human can be made of it. */
export const isMadeOfFilm = ({ originKind, originUrl }: AvatarRecord): boolean =>
  originKind === 'video' && Boolean(originUrl);

/** The form of a finished digital human, to make it again. */
export const filmFormOf = (avatar: AvatarRecord, videoSec: number): VideoAvatarForm => ({
  name: avatar.name,
  voiceId: avatar.voiceId,
  videoUrl: avatar.originUrl ?? '',
  coverUrl: avatar.imageUrl,
  videoSec,
});
