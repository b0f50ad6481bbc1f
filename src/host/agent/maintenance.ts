import type { QelAnswer } from '@/common/bridge/qelApi';
import { errorMessage } from '@/common/errors';

const busyTexts = {
  reinstall: '正在重新安装 TavrelAgent 运行时，请等它完成后再试',
  reset: '正在重置 TavrelAgent 数据，请等它完成后再试',
};

/** Work that moves the runtime's files or its home. One at a time. */
export function createMaintenance() {
  let current: keyof typeof busyTexts | undefined;
  return {
    /** Why nothing else may change them now. */
    refusal: (): string | undefined => current && busyTexts[current],
    /** Runs one piece of upkeep. Never fails: an exception becomes the answer's message. */
    async run<Payload extends object>(
      kind: keyof typeof busyTexts,
      work: () => Promise<QelAnswer<Payload>>,
    ): Promise<QelAnswer<Payload>> {
      if (current) return { ok: false, message: busyTexts[current] };
      current = kind;
      try {
        return await work();
      } catch (error) {
        return { ok: false, message: errorMessage(error) };
      } finally {
        current = undefined;
      }
    },
  };
}
