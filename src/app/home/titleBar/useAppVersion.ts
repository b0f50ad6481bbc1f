import { useEffect, useState } from 'react';
import { platformHost } from '@/platform/platformHost';

/** The application's version as the host knows it; empty until it has answered. */
export function useAppVersion(): string {
  const [version, setVersion] = useState('');
  useEffect(() => {
    platformHost.shell.getModuleVersion().then(
      ({ appVersion }) => setVersion(appVersion),
      () => {},
    );
  }, []);
  return version;
}
