import { LexicalComposer } from '@lexical/react/LexicalComposer';
import { ContentEditable } from '@lexical/react/LexicalContentEditable';
import { LexicalErrorBoundary } from '@lexical/react/LexicalErrorBoundary';
import { OnChangePlugin } from '@lexical/react/LexicalOnChangePlugin';
import { PlainTextPlugin } from '@lexical/react/LexicalPlainTextPlugin';
import {
  $createLineBreakNode,
  $createParagraphNode,
  $createTextNode,
  $getRoot,
  DecoratorNode,
} from 'lexical';
import { createRoot } from 'react-dom/client';
import { startTheme } from '@/kit/theme/startTheme';
import { cosySpeech } from '@/workbenches/speech/engines/cosy/cosySpeech';
import { chooseEngine } from '@/workbenches/speech/engines/engineChoice';
import { voiceMention } from '@/workbenches/speech/script/plainScript';
import { speechNavigation } from '@/workbenches/speech/shell/navigation';
import { TTSEditor } from '@/workbenches/speech/shell/SpeechEditor';

/** What `speech.bench.ts` compares: the studio's speech editor, and with "?bare" the kit below it with the same text. */
const voices = Array.from({ length: 50 }, (_, index) => ({ id: `voice-${index}`, name: `角色${index}` }));
const line = `${'守塔人点亮灯，等一艘船。'.repeat(33)}\n`;

/** On the page of the engine that takes the longest scripts. */
function Studio() {
  return <TTSEditor request={undefined} onClose={() => {}} />;
}

function openScript() {
  chooseEngine('cosyvoice-v3-flash');
  speechNavigation.setState({ page: 'audio-gen' });
  const text = voices.map(voice => `${voiceMention(voice)}：${line}`).join('');
  cosySpeech['cosyvoice-v3-flash'].document.change({ text });
}

class BareChip extends DecoratorNode<string> {
  static override getType = () => 'chip';
  static override clone = (node: BareChip) => new BareChip(node.getKey());
  override createDOM = () => document.createElement('span');
  override updateDOM = () => false;
  override decorate = () => '@角色';
}

function fill() {
  const paragraph = $createParagraphNode();
  for (const _ of voices) {
    paragraph.append(new BareChip(), $createTextNode(`：${line.trim()}`), $createLineBreakNode());
  }
  $getRoot().append(paragraph);
}

function BareKit() {
  const config = {
    namespace: 'bare',
    nodes: [BareChip],
    editorState: fill,
    onError(error: Error) {
      throw error;
    },
  };
  return (
    <LexicalComposer initialConfig={config}>
      <PlainTextPlugin
        ErrorBoundary={LexicalErrorBoundary}
        contentEditable={
          <ContentEditable
            aria-label="配音文案"
            style={{ maxHeight: '48vh', overflow: 'auto', whiteSpace: 'pre-wrap', lineHeight: '26px' }}
          />
        }
      />
      {/* Whoever edits a text wants to have it. */}
      <OnChangePlugin onChange={state => state.read(() => $getRoot().getTextContent())} />
    </LexicalComposer>
  );
}

startTheme();
openScript();
const root = document.getElementById('root');
if (root) createRoot(root).render(location.search === '?bare' ? <BareKit /> : <Studio />);
