import { refuseWithoutKey } from '@/account/keys/requireGatewayKey';
import { canUploadAvatarMedia } from '../../clips/uploads';
import type { StudioModel } from './options';

/** Why no portrait can be drawn now; nothing when one can. Asked before anything is paid for. */
export function studioRefusal(models: readonly StudioModel[]): string | undefined {
  if (models.length === 0) return '没有可用的生图分组，请检查设置。';
  if (!canUploadAvatarMedia()) return '生成结果会保存到云端，请先登录。';
  return refuseWithoutKey();
}
