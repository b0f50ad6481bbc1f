import { useCallback } from 'react';
import { useLoader } from '@/account/useLoader';
import { fetchWorkDetail } from '../../requests/browse';

const titles = new Map<string, Promise<string>>();

/** The wallet knows works by their ids only. Those that can't be read keep theirs, and are asked for again later. */
function titleOf(id: string): Promise<string> {
  const title =
    titles.get(id) ??
    fetchWorkDetail(id).then(
      ({ title }) => title,
      () => {
        titles.delete(id);
        return id;
      },
    );
  titles.set(id, title);
  return title;
}

export const WorkTitle = ({ id }: { id: string }) =>
  useLoader(useCallback(() => titleOf(id), [id])).data ?? id;
