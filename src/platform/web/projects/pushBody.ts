/*
 * Saves one version of a project to the cloud. The usual way has three steps: the back end names a
 * key, the gzipped content goes to the object storage under it, and a commit makes it current. A
 * back end that answers the first step with 404 is reported as "unsupported", and putWholeProject
 * can send the data in a single request instead. Both ways send baseRev and throw
 * ProjectRevisionConflict on a 409, while other refusals come back as a PushOutcome.
 */
import { cloudSaveFailed } from '@/common/bridge/projectFileApi';
import { errorMessage } from '@/common/errors';
import { textOrEmpty } from '@/common/texts';
import type { BackEndAnswer } from '../requests/backEnd';
import type { CosClient } from '../storage/cosClient';
import { askStorage } from '../storage/storageApi';
import {
  type CloudProjectView,
  dataIn,
  errorTextOf,
  ProjectRevisionConflict,
  projectPath,
} from './cloudAnswers';

const maxHashes = 20_000;
const writeTimeoutMs = 60_000;
/** The back end didn't find the body where it was to be put. */
const codesWorthRepeating = ['OBJECT_MISSING', 'BODY_KEY_EXPIRED'];

export interface ProjectVersion {
  projectId: string;
  content: string;
  baseRev: number;
  name: string;
  thumbnailHash?: string | null;
  /**
   * The thumbnail's own hash is taken out of these before the commit, which carries at most 20,000
   * of them; putWholeProject doesn't send them.
   */
  hashes: string[];
}

export type PushOutcome = { ok: true; view: CloudProjectView } | { ok: false; error: string };

const failed = (reason: string, stage = ''): PushOutcome => ({
  ok: false,
  error: `${cloudSaveFailed}${stage}：${reason}`,
});
/**
 * For example, 1,572,864 bytes read as "1.5MB".
 */
const megabytes = (bytes: number) => `${(bytes / 1024 / 1024).toFixed(1)}MB`;

/**
 * Response gathers the compressed stream into a Blob, whose size can then be held against the
 * limit before the upload.
 */
const gzip = (text: string) =>
  new Response(new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))).blob();

export const gunzip = (body: Blob): Promise<string> =>
  new Response(body.stream().pipeThrough(new DecompressionStream('gzip'))).text();

/** The back end may refuse an outdated revision at any step. */
function dataOfWrite<Data = CloudProjectView>(answer: BackEndAnswer, baseRev: number): Data | undefined {
  // Thrown, not returned, so that a conflict also ends the loop of tries. A conflict answer
  // without a readable `rev` counts as cloud revision 0.
  if (answer.status === 409) throw new ProjectRevisionConflict(Number(answer.fields.rev) || 0, baseRev);
  return dataIn<Data>(answer);
}

/** Writes the body into the object storage and makes it the current one. "unsupported": the back end can't do that. */
export async function pushWebProjectBody(
  cos: Pick<CosClient, 'putObject' | 'invalidate'>,
  { projectId, content, baseRev, name, thumbnailHash, hashes }: ProjectVersion,
  beforeCommit: (bodyKey: string) => Promise<unknown>,
): Promise<PushOutcome | 'unsupported'> {
  const path = projectPath(projectId);
  // Compressed once, outside the loop, as both tries send the same bytes.
  const body = await gzip(content);
  let lastFailure = '';
  // Each try starts again at the prepare step, because a key that has expired or has no object
  // behind it is of no more use. When both tries fail, the caller gets the reason of the second.
  for (let tries = 0; tries < 2; tries++) {
    const prepared = await askStorage('POST', `${path}/prepare`, { baseRev });
    if (prepared.status === 404) return 'unsupported';
    const place = dataOfWrite<{ key: string; maxBytes: number }>(prepared, baseRev);
    if (!place) return failed(errorTextOf(prepared), '（预登记）');
    const { key, maxBytes } = place;
    // The limit applies to the compressed size. Another try would have the same size, so this ends
    // the save at once.
    if (body.size > maxBytes)
      return failed(`项目压缩后 ${megabytes(body.size)}，超过上限 ${megabytes(maxBytes)}`);

    try {
      await cos.putObject(key, body, 'application/gzip');
    } catch (error) {
      cos.invalidate();
      lastFailure = `上传项目本体失败：${errorMessage(error)}`;
      continue;
    }

    // Runs after the upload and before the commit: if it rejects, nothing is committed and the
    // error goes to the caller. A second try that gets this far calls it again with its own key.
    await beforeCommit(key);
    const listed = hashes.filter(hash => hash !== thumbnailHash).slice(0, maxHashes);
    const commit = { key, baseRev, name, thumbnailHash, hashes: listed };
    const committed = await askStorage('POST', `${path}/commit`, commit, writeTimeoutMs);
    const view = dataOfWrite(committed, baseRev);
    if (view) return { ok: true, view };
    // Only the listed codes are worth a new key and upload; another refusal would meet the same
    // content again.
    if (!codesWorthRepeating.includes(textOrEmpty(committed.fields.code)))
      return failed(errorTextOf(committed), '（提交）');
    lastFailure = `提交被拒：${errorTextOf(committed)}`;
  }
  return failed(lastFailure);
}

/** For a back end without the prepare step. */
export async function putWholeProject(
  { projectId, name, baseRev, thumbnailHash }: ProjectVersion,
  data: object,
): Promise<PushOutcome> {
  const body = { name, baseRev, thumbnailHash, data };
  const answer = await askStorage('PUT', projectPath(projectId), body, writeTimeoutMs);
  const view = dataOfWrite(answer, baseRev);
  return view ? { ok: true, view } : failed(errorTextOf(answer));
}
