import type { ReactNode } from 'react';
import { formatUnixTime } from '@/account/wallet/dates';
import { Button } from '@/kit/controls/Button';
import { keptVersions } from '../model/history';
import type { KouboPatch } from '../model/state';
import type { KouboState, KouboVersion } from '../records';
import { patchKoubo, useKouboNode } from '../workbench/kouboState';
import styles from './steps.module.css';
import { Section } from './widgets';

/** Earlier products of a stage, each with the way back to it. */
export function Versions<Version extends KouboVersion>({
  versions = [],
  canRestore,
  restore,
  children,
}: {
  versions: readonly Version[] | undefined;
  canRestore: boolean;
  restore(state: KouboState, id: string): KouboPatch | undefined;
  children(version: Version): ReactNode;
}) {
  const nodeId = useKouboNode();
  if (versions.length === 0) return null;
  return (
    <Section title={`之前的版本 · ${versions.length}`}>
      <div className={styles.history}>
        {versions.map(version => (
          <figure key={version.id}>
            {children(version)}
            <figcaption>{formatUnixTime(version.createdAt / 1000)}</figcaption>
            <Button
              variant="secondary"
              size="sm"
              disabled={!canRestore}
              onClick={() => patchKoubo(nodeId, newest => restore(newest, version.id))}
            >
              恢复这一版
            </Button>
          </figure>
        ))}
      </div>
      <small>{`只保留最近 ${keptVersions} 版`}</small>
    </Section>
  );
}
