import { useEffect, useState } from 'react';
import { smallPictures } from './smallPictures';
import { useDisplayMediaUrl } from './sync/useSyncedMediaSource';

/** What `find` answers for the address: undefined while it looks. */
export function useFound(url: string | undefined, find: (url: string) => Promise<string | null>) {
  const [found, setFound] = useState<{ url: string; value: string | null }>();
  useEffect(() => {
    if (!url) return;
    let isCurrent = true;
    void find(url)
      .catch(() => null)
      .then(value => isCurrent && setFound({ url, value }));
    return () => {
      isCurrent = false;
    };
  }, [url, find]);
  if (!url) return null;
  return found?.url === url ? found.value : undefined;
}

/** What an element can load for the small version of a picture; nothing while that is being made. */
export function useSmallPicture(url: string | undefined, pictures = smallPictures): string | undefined {
  const small = useFound(url, pictures.find);
  return useDisplayMediaUrl(small ?? (url && pictures.peek(url)));
}
