import { textOrEmpty } from '@/common/texts';
import type { BackEndAnswer } from '../requests/backEnd';

/** A project as the cloud records it. */
export interface CloudProjectView {
  rev: number;
  bodyKey: string;
  /** After a commit: the media that it names and the cloud doesn't hold. */
  missingHashes?: string[];
}

/** The revision that a save builds on is no longer the cloud's: the user has to choose. */
export class ProjectRevisionConflict extends Error {
  override name = 'ProjectRevisionConflict';
  readonly code = 'REV_CONFLICT';

  constructor(
    readonly cloudRev: number,
    readonly baseRev: number,
  ) {
    super('云端已有更新的版本');
  }
}

export const projectPath = (projectId: string) => `projects/${encodeURIComponent(projectId)}`;

/** The data of a good answer. */
export const dataIn = <Data>({ ok, fields }: BackEndAnswer) =>
  ok && fields.success === true && fields.data != null ? (fields.data as Data) : undefined;

export const errorTextOf = ({ status, fields }: BackEndAnswer): string =>
  textOrEmpty(fields.message) || textOrEmpty(fields.code) || `HTTP ${status}`;

export function requireData<Data>(answer: BackEndAnswer): Data {
  const data = dataIn<Data>(answer);
  if (data === undefined) throw new Error(errorTextOf(answer));
  return data;
}
