import { toast } from '@/kit/dialogs/toast';
import { checkBeforeRun } from '../../jobs/gatewayClient';
import { musicJobRunner } from '../../jobs/musicJobRunner';

/** Has a song split. Answers whether that began; why it didn't, the user reads. */
export async function startStems(id: string, mode: string, { isQuiet = false } = {}): Promise<boolean> {
  const refusal = checkBeforeRun();
  if (refusal) {
    toast.error(refusal);
    return false;
  }
  try {
    await musicJobRunner.startStems(id, mode);
    if (!isQuiet) toast.info('已开始分离音轨');
    return true;
  } catch (error) {
    toast.failure('音轨分离失败', error);
    return false;
  }
}
