import type { HostApi, HostMember, PushedPayload, PushMember } from '@/common/bridge/api';

/** A page that is or was open. */
export interface Caller {
  readonly id: string;
  /** Reaches the page's subscribers of that member. A push to a page that has gone is dropped. */
  push<Member extends PushMember>(member: Member, ...payload: PushedPayload<Member>): void;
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
