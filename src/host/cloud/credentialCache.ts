import { createSingleFlight } from '@/common/async';
import type { CloudResult } from '@/common/bridge/adminApi';

/** The last part of a credential's time stays unused: an upload may begin a little after its credential was taken. */
const marginSeconds = 60;

/** Keeps short-lived credentials. All who ask for one at a time share one request; a failure is not kept. */
export function createCredentialCache<Credential extends { expiredTime: number }>(now: () => number) {
  type Answer = CloudResult<{ data: Credential }>;
  const credentials = new Map<string, Credential>();
  const requests = createSingleFlight<string, Answer>();
  return {
    async get(key: string, request: () => Promise<Answer>): Promise<Answer> {
      const data = credentials.get(key);
      if (data && data.expiredTime - marginSeconds > now()) return { success: true, data };
      return requests.run(key, async () => {
        const answer = await request();
        if (answer.success) credentials.set(key, answer.data);
        return answer;
      });
    },
    /** For a credential that the object storage no longer takes. */
    forget: (key: string) => void credentials.delete(key),
  };
}
