import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { toast } from '@/kit/dialogs/toast';
import { musicJobRunner } from '../../jobs/musicJobRunner';

/** Has a song split. Answers whether that began; why it didn't, the user reads. */
export async function startStems(id: string, mode: string, { isQuiet = false } = {}): Promise<boolean> {
  try {
    requireGatewayKey();
    await musicJobRunner.startStems(id, mode);
    if (!isQuiet) toast.info('已开始分离音轨');
    return true;
  } catch (error) {
    toast.failure('音轨分离失败', error);
    return false;
  }
}
