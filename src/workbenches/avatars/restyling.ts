import { isWebAddress } from '@/common/webAddress';
import type { AvatarRecord } from './records';

type Shown = Pick<AvatarRecord, 'imageUrl' | 'originKind' | 'originUrl'>;

/** The picture from which a digital human is drawn anew: the portrait that it was made from, else its cover. */
export function restyleImageOf({ imageUrl, originKind, originUrl }: Shown): string | undefined {
  return [originKind === 'image' ? originUrl : undefined, imageUrl].find(url => url && isWebAddress(url));
}

export const canRestyle = (avatar: Shown): boolean => restyleImageOf(avatar) !== undefined;
