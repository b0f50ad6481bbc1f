import { useEffect, useState } from 'react';
import { accountSiteBaseUrl } from '@/account/site';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { openWebLink } from '@/platform/openLink';
import { platformHost } from '@/platform/platformHost';
import { useAppVersion } from './titleBar/useAppVersion';

function useTranslatedRunNotice() {
  const version = useAppVersion();
  const [isTranslated, setTranslated] = useState(false);
  const [dismissedVersion, setDismissedVersion] = useState(() =>
    readSetting(settingsKeys.translatedRunDismissed),
  );
  useEffect(() => {
    if (platformHost.shell.platform !== 'darwin') return;
    platformHost.shell.getSystemInfo().then(
      ({ translated }) => setTranslated(translated),
      () => {},
    );
  }, []);
  function dismiss() {
    writeSetting(settingsKeys.translatedRunDismissed, version);
    setDismissedVersion(version);
  }
  function openDownload() {
    void openWebLink(accountSiteBaseUrl());
    dismiss();
  }
  return { visible: isTranslated && version !== '' && version !== dismissedVersion, dismiss, openDownload };
}

/** Tells, once for each version, that an Intel build runs on Apple silicon. */
export function TranslatedRunNotice() {
  const { visible, dismiss, openDownload } = useTranslatedRunNotice();
  if (!visible) return null;
  const action = (
    <Button size="sm" variant="secondary" onClick={openDownload}>
      前往下载
    </Button>
  );
  return (
    <Banner variant="warn" action={action} onClose={dismiss}>
      当前运行的是 Intel 版，在 Apple 芯片上较慢。建议下载 Apple 芯片版。
    </Banner>
  );
}
