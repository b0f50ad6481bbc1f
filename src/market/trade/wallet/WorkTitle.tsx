import { useEffect, useState } from 'react';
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

export function WorkTitle({ id }: { id: string }) {
  const [title, setTitle] = useState(id);
  useEffect(() => {
    let isMounted = true;
    void titleOf(id).then(found => isMounted && setTitle(found));
    return () => {
      isMounted = false;
    };
  }, [id]);
  return title;
}
