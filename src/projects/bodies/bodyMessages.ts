import type { ProjectRecord } from '@/storage/projects/records';

/** Nodes and connections under the numbers by which a record names them. */
export type NumberedItems = [number: number, item: object][];

export interface BodyTask {
  /** Where the record goes in the page's database. Without an id its JSON text is answered, as UTF-8. */
  projectId?: string;
  record: ProjectRecord<number, number>;
}

/** Items come in slices, then the task that needs them. */
export type BodyRequest = { items: NumberedItems } | BodyTask;

export type BodyReply = { bytes?: Uint8Array<ArrayBuffer> } | { error: string; name: string };
