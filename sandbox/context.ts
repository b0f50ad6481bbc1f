import type { ObjectStore } from './cloud/objects';
import type { Cloud } from './cloud/state';
import type { Faults } from './faults';
import type { Market } from './market/records';
import type { MediaShelf } from './media/shelf';
import type { TextModels } from './models/textAnswer';
import type { Router } from './router';
import type { SiteState } from './site/state';
import type { SocketRoutes } from './sockets';
import type { StorageGrants } from './storage/grants';
import type { AddSubmission } from './submissions';
import type { TaskBook } from './tasks';

export interface AcceptedRequest {
  method: string;
  path: string;
  at: number;
  /** The caller left before it had the whole answer. */
  isAbandoned: boolean;
}

/** The sandbox's one state and its services, which all route modules share. */
export interface SandboxContext {
  /** Where these services answer. */
  address: string;
  router: Router;
  sockets: SocketRoutes;
  /** Requests that the sandbox has accepted, newest last, for tests that count them. */
  log: AcceptedRequest[];
  /** Users, logins, keys and orders. */
  site: SiteState;
  /** The accounts' media, projects and records. */
  cloud: Cloud;
  /** The creation plaza's works, auctions and money. */
  market: Market;
  objects: ObjectStore;
  /** Who may write into the object storage. */
  grants: StorageGrants;
  /** The media that the models have made. */
  media: MediaShelf;
  /** Video tasks, and whatever else takes a while and costs money. */
  tasks: TaskBook;
  /** How long a video task takes. Other work is a share of it. */
  taskSeconds: number;
  /** Registers a request that costs money: its key, body and references are checked, and it can be quoted. */
  addSubmission: AddSubmission;
  /** The faults that tests have ordered from the services. */
  faults: Faults;
  /** Answers questions to text models. A route file adds the rules for the questions of its feature. */
  texts: TextModels;
}
