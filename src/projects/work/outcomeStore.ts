import type { Persistence } from '@/storage/collections/databases';
import { createPatientStore, type PatientStore } from '@/storage/collections/patientStore';

/** What a piece of work has made, for as long as its project hasn't been saved with it. */
export interface WaitingOutcome {
  id: string;
  /** Empty when nobody knows it: then the first project whose node takes the outcome. */
  projectId: string;
  nodeId: string;
  /** The name of its kind of work. */
  kind: string;
  outcome: unknown;
  /** Outcomes reach their node in this order. */
  at: number;
}

export type OutcomeStore = PatientStore<WaitingOutcome>;

interface Options {
  persistence: Persistence<WaitingOutcome> | null;
  /** Tells other windows, since one of them may have the project. */
  announce(projectId: string): void;
  onFailure(error: unknown): void;
  retryMs?: number;
}

export const createOutcomeStore = ({ announce, ...options }: Options): OutcomeStore =>
  createPatientStore({ ...options, onWritten: ({ projectId }) => announce(projectId) });
