import { Music } from 'lucide-react';
import { useCallback, useEffect } from 'react';
import { TutorialButton } from '@/account/tutorials/TutorialDialog';
import { Banner } from '@/kit/status/Banner';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import { SongComposer } from '../compose/SongComposer';
import { useMusicSongs } from '../model/useMusicSongs';
import { useMusicWorkbenchState } from '../state/musicWorkbench';
import { SongWall } from '../wall/SongWall';
import { IntroButton } from './intro/IntroButton';
import { PageNavigation } from './PageNavigation';
import { SongModalHost } from './SongModalHost';
import styles from './view.module.css';

/** Songs are written, remixed, heard and handed on here. They belong to the user, and not to the node beside them. */
export function MusicWorkbench({ request: { nodeId }, onClose }: OverlayProps<{ nodeId: string }>) {
  const { state, actions, trackSession } = useMusicWorkbenchState();
  const { songs, ready, available } = useMusicSongs();
  usePanelTracking('studio.music');
  useEffect(() => trackSession(songs), [songs, trackSession]);
  const showIntro = useCallback(() => actions.openModal({ kind: 'intro' }), [actions]);
  return (
    <WorkbenchFrame
      title="音乐工作台"
      icon={<Music size={16} />}
      subject="AI 作曲与歌曲改编"
      onClose={onClose}
      actions={
        <>
          <TutorialButton featureKey="music" title="音乐工作台 · 教学视频" />
          <IntroButton
            open={state.modal?.kind === 'intro'}
            blocked={state.modal !== null}
            onOpen={showIntro}
            onClose={actions.closeModal}
          />
        </>
      }
    >
      {ready && !available && (
        <Banner variant="warn" className={styles.banner}>
          音乐库暂时无法读取，本次生成的作品可能无法保存，请重启应用后重试
        </Banner>
      )}
      <div className={styles.columns} data-page={state.page}>
        <PageNavigation state={state} actions={actions} songs={songs} />
        {/* The composer stays while the library shows, for its draft. */}
        <section className={styles.composer} hidden={state.page === 'lib'}>
          <SongComposer state={state} actions={actions} songs={songs} />
        </section>
        <SongWall
          state={state}
          actions={actions}
          songs={songs}
          nodeId={nodeId}
          ready={ready}
          available={available}
        />
      </div>
      <SongModalHost state={state} actions={actions} songs={songs} nodeId={nodeId} />
    </WorkbenchFrame>
  );
}
