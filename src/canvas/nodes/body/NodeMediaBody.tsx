import { FoldDeckView } from '@/canvas/fold/deck/FoldDeckView';
import { FoldGroupDecks } from '@/canvas/fold/deck/FoldGroupDecks';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useNodeRegistry } from '../registry/nodeRegistry';
import { PluggedPart } from '../registry/PluggedPart';
import type { NodeBodyKind, NodeView } from '../registry/records';
import { ErrorOverlay } from '../run/ErrorOverlay';
import { canReconnect } from '../run/waysOut';
import { TextBody } from '../text/TextBody';
import styles from './body.module.css';
import { chooseBody, previousPictureOf } from './bodyRules';
import { ConfigCard, UnavailableKindCard, UploadButton } from './cards';
import { LoadingFace } from './loading/LoadingFace';
import { MediaFrame } from './MediaFrame';
import type { MediaBodyProps } from './NodeMediaContent';
import { FetchRestButton, LodMediaPoster } from './placeholders';

/** The inside of a content node. */
export function NodeMediaBody(props: MediaBodyProps) {
  const { node } = props;
  const choice = chooseBody(node.data);
  if (choice === 'media') return <MediaFrame {...props} />;
  if (choice === 'deck') return <DeckBody {...props} />;
  return (
    <div className={styles.card}>
      <PlainBody choice={choice} node={node} />
    </div>
  );
}

function PlainBody({
  choice,
  node,
}: {
  choice: NodeBodyKind | 'config' | 'loading' | 'text';
  node: NodeView;
}) {
  const previous =
    node.data.status === 'error' && canReconnect(node.data) ? previousPictureOf(node.data) : undefined;
  const shown = useDisplayMediaUrl(previous);
  if (previous) {
    return (
      <>
        <LodMediaPoster kind={node.data.mode === 'VIDEO' ? 'video' : 'image'} src={shown} />
        <FetchRestButton nodeId={node.id} label="新结果等待超时 · 重新连接" />
      </>
    );
  }
  switch (choice) {
    case 'loading':
      return <LoadingFace node={node} />;
    case 'config':
      return <ConfigCard node={node} />;
    case 'text':
      return (
        <>
          <TextBody node={node} />
          {node.selected && !node.lodActive && <UploadButton node={node} />}
          <ErrorOverlay node={node} />
        </>
      );
    default:
      return <RegisteredBody kind={choice} node={node} />;
  }
}

function DeckBody(props: MediaBodyProps) {
  const { node } = props;
  if (node.data.foldGroup) return <FoldGroupDecks leadId={node.id} />;
  const plain = { ...node, data: { ...node.data, foldStack: undefined } };
  return <FoldDeckView deckId={node.id} fallback={<NodeMediaBody {...props} node={plain} />} />;
}

function RegisteredBody({ kind, node }: { kind: NodeBodyKind; node: NodeView }) {
  const Body = useNodeRegistry(registry => registry.bodies[kind]);
  const unavailable = <UnavailableKindCard kind={kind} />;
  if (!Body) return unavailable;
  return (
    <PluggedPart failed={unavailable}>
      <Body node={node} />
    </PluggedPart>
  );
}
