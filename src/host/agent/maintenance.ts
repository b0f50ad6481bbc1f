import type { QelAnswer } from '@/common/bridge/qelApi';
import { errorMessage } from '@/common/errors';

const busyTexts = {
  reinstall: '正在重新安装TavrelAgent 运行时，请等它完成后再试',
  reset: '正在重置TavrelAgent 数据，请等它完成后再试',
};

/** Work that moves the runtime's files. One at a time, and the runtime starts once it is over. */
export function createMaintenance() {
  let current: { kind: keyof typeof busyTexts; work: Promise<unknown> } | undefined;
  return {
    async untilOver(): Promise<void> {
      await current?.work;
    },
    /** Never fails: an exception becomes the answer's message. */
    async run<Payload extends object>(
      kind: keyof typeof busyTexts,
      work: () => Promise<QelAnswer<Payload>>,
    ): Promise<QelAnswer<Payload>> {
      if (current) return { ok: false, message: busyTexts[current.kind] };
      const running = work().catch(error => ({ ok: false as const, message: errorMessage(error) }));
      current = { kind, work: running };
      try {
        return await running;
      } finally {
        current = undefined;
      }
    },
  };
}
