import type { HostApi, HostMember } from '@/common/bridge/api';

/** The page that sent a request. Pushes to a page that has gone are dropped. */
export interface Caller {
  readonly id: string;
  push(channel: string, payload?: unknown): void;
}

type Method<Member extends HostMember> = HostApi[Member] extends (...args: infer Args) => infer Answer
  ? { args: Args; answer: Awaited<Answer> }
  : never;

type Answer<Value> = Value | Promise<Value>;

/**
 * Where handler families register. A channel has exactly one handler; its answer goes back to the page, and an
 * exception rejects the page's call. Arguments come from outside the process: a handler tests what it relies on.
 */
export interface ChannelRegistry {
  handle<Member extends HostMember>(
    member: Member,
    handler: (...args: Method<Member>['args']) => Answer<Method<Member>['answer']>,
  ): void;
  /** For handlers that open dialogs over the calling window or report progress to it. */
  handleFrom<Member extends HostMember>(
    member: Member,
    handler: (caller: Caller, ...args: Method<Member>['args']) => Answer<Method<Member>['answer']>,
  ): void;
}
