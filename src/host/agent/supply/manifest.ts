/*
 * Asks the distribution service for a release of the runtime and turns the reply into a checked
 * manifest or a message for the user. `fetchRuntimeManifest` sends the request and passes the
 * parsed JSON to `parseRuntimeManifest`, which tries it as a refusal first and as a manifest
 * second. Failed requests, bad JSON and bad shapes come back as `ok: false`, so callers needn't
 * catch them.
 */
import { z } from 'zod';
import { errorMessage } from '@/common/errors';
import { checkAddress } from '../../http/downloadArtifact';
import { releaseVersion } from '../releases';
import { askDistribution, distributionAddress } from './distribution';

function isSafeAddress(url: string): boolean {
  try {
    checkAddress(new URL(url));
    return true;
  } catch {
    return false;
  }
}

const artifact = z.object({
  kind: z.enum(['node', 'harness']),
  url: z.url().refine(isSafeAddress),
  /** The archive's hash, in lower-case hexadecimal. */
  sha256: z.string().regex(/^[0-9a-f]{64}$/),
  sizeBytes: z.number().nonnegative(),
});

/**
 * Beyond the field types, no kind may appear twice and the sizes must add up to `totalBytes`:
 * artifacts of 30 and 70 bytes need a total of 100, and 99 would reject the manifest.
 */
const manifest = z
  .object({
    available: z.literal(true),
    releaseVersion,
    harnessVersion: z.string(),
    nodeVersion: z.string(),
    totalBytes: z.number(),
    artifacts: z.array(artifact),
  })
  .refine(({ artifacts }) => new Set(artifacts.map(({ kind }) => kind)).size === artifacts.length)
  .refine(
    ({ artifacts, totalBytes }) =>
      artifacts.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0) === totalBytes,
  );

/**
 * A missing or malformed `reason` becomes `unknown`, so the reply still counts as a refusal and
 * gets the general message.
 */
const refusal = z.object({ available: z.literal(false), reason: z.string().catch('unknown') });

export type RuntimeArtifact = z.infer<typeof artifact>;
export type RuntimeManifest = z.infer<typeof manifest>;

type Failure = { ok: false; message: string };

/** Why there is no release. */
const refusals: Record<string, string> = {
  unsupported_platform: '当前系统暂不支持 TavrelAgent',
  app_too_old: '当前 Tavrel 版本过低，请更新后重试',
};

const lacksArtifact = '运行时清单缺少必要构件，请稍后重试或联系支持';

export function parseRuntimeManifest(value: unknown): { ok: true; manifest: RuntimeManifest } | Failure {
  const refused = refusal.safeParse(value);
  if (refused.success)
    return {
      ok: false,
      message: refusals[refused.data.reason] ?? '暂时没有可用的 TavrelAgent 运行时，请稍后重试',
    };
  const parsed = manifest.safeParse(value);
  if (!parsed.success) return { ok: false, message: '运行时清单格式不正确，请稍后重试或联系支持' };
  // There are two kinds and neither can repeat, so two artifacts mean that both are present.
  if (parsed.data.artifacts.length < 2) return { ok: false, message: lacksArtifact };
  return { ok: true, manifest: parsed.data };
}

/** For whom a release is asked. */
export interface ReleaseRequest {
  baseUrl: string | undefined;
  appVersion: string;
  installId: string;
  accountId: string | null;
}

export async function fetchRuntimeManifest(
  { baseUrl, appVersion, installId, accountId }: ReleaseRequest,
  signal?: AbortSignal,
): Promise<{ ok: true; manifest: RuntimeManifest } | Failure> {
  if (!baseUrl) return { ok: false, message: '这个版本没有配置 TavrelAgent 的下载服务' };
  try {
    const { status, body } = await askDistribution(
      distributionAddress(baseUrl, '/api/qel/runtime/manifest', {
        platform: process.platform,
        arch: process.arch,
        appVersion,
        installId,
        ...(accountId && { accountId }),
      }),
      { signal },
    );
    if (status !== 200) throw new Error(`HTTP ${status}`);
    return parseRuntimeManifest(JSON.parse(await body));
  } catch (error) {
    // An aborted request ends up here too; the signal tells a cancel from a real failure.
    return { ok: false, message: signal?.aborted ? '已取消' : `获取运行时清单失败：${errorMessage(error)}` };
  }
}
