import type { AvatarRecord } from './records';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** With a detail, the user picks a digital human for somebody, or makes him. */
    orvex_open_avatar_library: { selectedId?: string; onPick(avatar: AvatarRecord): void } | undefined;
  }
}
