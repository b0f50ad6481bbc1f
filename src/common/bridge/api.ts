import type { CredentialName } from '../settings';
import type { GroupName } from './members';

export interface CredentialChange {
  name: CredentialName;
  value?: string;
}

/**
 * The signatures of the host's members, as a page calls them; members of a group stand under `<group>.<member>`.
 * Each handler family adds its members in its own file beside this one:
 *
 *     declare module './api' {
 *       interface HostApi { checkDirectory(path: string): Promise<DirectoryCheck> }
 *     }
 *
 * The host registers its handlers against the same signatures, so that both sides of the bridge agree.
 */
export interface HostApi {
  /** Where the page runs: "win32", "darwin", "linux"; "web" in the browser edition. */
  platform: string;
  /** The system's credential store. Its entries are loaded before the application mounts. */
  'credentials.readAll'(): Promise<Partial<Record<CredentialName, string>>>;
  'credentials.save'(name: CredentialName, value: string): Promise<void>;
  'credentials.remove'(name: CredentialName): Promise<void>;
  /** Hears what other pages have saved, or without a value removed. */
  'credentials.onChanged'(listener: (change: CredentialChange) => void): Unsubscribe;
}

export type HostMember = keyof HostApi;

/** The members with which a page subscribes to pushes of the host. */
export type PushMember = {
  [Member in HostMember]: HostApi[Member] extends (listener: infer Listener) => Unsubscribe
    ? Listener extends (...payload: never[]) => void
      ? Member
      : never
    : never;
}[HostMember];

/** What a member is asked for. */
export type RequestOf<Member extends HostMember> = HostApi[Member] extends (request: infer Request) => unknown
  ? Request
  : never;

/** What a subscriber of that member is given. */
export type PushedPayload<Member extends PushMember> = HostApi[Member] extends (
  listener: (...payload: infer Payload) => void,
) => Unsubscribe
  ? Payload
  : never;

type GroupApi<Group extends GroupName> = {
  [Member in HostMember as Member extends `${Group}.${infer Name}` ? Name : never]: HostApi[Member];
};

/** The object that the window's start-up script hands to the page, as the global `DesktopBridge`. */
export type DesktopBridge = Partial<Omit<HostApi, `${GroupName}.${string}`>> & {
  [Group in GroupName]?: GroupApi<Group>;
} & {
  /** The window has no title bar of the system, so the page draws one with the window's buttons. */
  isFrameless?: boolean;
};

declare global {
  var DesktopBridge: DesktopBridge | undefined;
}

/** Ends a subscription. */
export type Unsubscribe = () => void;
