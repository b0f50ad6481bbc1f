import { useEffect } from 'react';
import { create } from 'zustand';
import { every } from '@/common/every';
import { createLog } from '@/common/log';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { whileUsed } from '@/common/whileUsed';
import { publicAdminApi } from '@/platform/adminApi';

export const log = createLog('Announcements');

export interface Announcement {
  id: string | number;
  title: string;
  /** Markdown with markers: see `announcementToMarkdown`. */
  content: string;
  type: string;
  is_pinned?: unknown;
  created_at: string;
}

export const announcementTypes = { info: '通知', update: '更新', activity: '活动', warning: '维护' };

export const labelOfType = (type: string) =>
  new Map(Object.entries(announcementTypes)).get(type) ?? announcementTypes.info;

async function ask<Data>(path: string): Promise<Data | undefined> {
  const answer = await publicAdminApi<{ success?: boolean; data?: Data }>(
    'GET',
    `/api/announcements/${path}`,
  );
  if (!answer?.success) throw new Error('请求被拒绝');
  return answer.data;
}

export const fetchPopupAnnouncement = async () =>
  (await ask<{ announcement?: Announcement | null }>('popup'))?.announcement ?? undefined;

/** The pinned ones first. */
export async function fetchAnnouncements(type = 'all'): Promise<Announcement[]> {
  const filter = type === 'all' ? '' : `&type=${encodeURIComponent(type)}`;
  const list = (await ask<{ announcements?: Announcement[] }>(`list?limit=50${filter}`))?.announcements ?? [];
  return list.toSorted((a, b) => Number(!a.is_pinned) - Number(!b.is_pinned));
}

export function sendViewMark({ id }: Announcement): void {
  publicAdminApi('POST', `/api/announcements/${encodeURIComponent(id)}/view`).catch(() => {});
}

type Ids = Announcement['id'][];

const storedReadIds = () => readJsonSetting<Ids>(settingsKeys.readAnnouncements, Array.isArray, []);

/** What this device has read, whoever is logged in. */
export const useReadIds = create<Set<Announcement['id']>>()(() => new Set(storedReadIds()));

export function markRead({ id }: Announcement): void {
  const ids = new Set([...storedReadIds(), ...useReadIds.getState(), id]);
  writeJsonSetting(settingsKeys.readAnnouncements, [...ids]);
  useReadIds.setState(ids, true);
}

const usePublished = create<{ ids: Ids }>(() => ({ ids: [] }));

const followPublished = whileUsed(() => {
  const load = () =>
    fetchAnnouncements().then(
      list => usePublished.setState({ ids: list.map(({ id }) => id) }),
      error => log.warn('获取未读数量失败:', error),
    );
  void load();
  return every(300_000, load);
});

export function useUnreadAnnouncementCount(): number {
  useEffect(followPublished, []);
  const read = useReadIds();
  return usePublished().ids.filter(id => !read.has(id)).length;
}
