import type { SandboxContext } from '../../context';
import type { Question } from '../../models/textAnswer';
import { json } from '../../router';
import { describeMotion, describePerformance, describePicture, describeWindow } from './pictures';
import { writeImagePrompt, writeVideoPrompts } from './prompts';
import { type Asked, type QuestionKind, readQuestion } from './questions';
import { describeMusic, reviewSound, transcribe } from './sounds';

/** A film of an hour asks fewer. */
const remembered = 60;

/** Models put JSON into a fence, add a remark, and forget to escape quotes. */
const asModelsWrite = (answer: unknown) =>
  `好的，结果如下：\n\`\`\`json\n${JSON.stringify(answer).replaceAll('\\"', '"')}\n\`\`\`\n（{} 中的字段均已填写）`;

/** Text models that look at pictures and films, listen, and write the prompts that would make them. */
export function addPromptReverseRoutes({ router, texts, media, taskSeconds }: SandboxContext): void {
  const questions: (Pick<Question, 'model' | 'text' | 'attachments'> & { kind: QuestionKind })[] = [];
  router.on('GET /_sandbox/questions', () => json(questions));

  function answerTo(kind: QuestionKind, asked: Asked, { text, attachments }: Question): unknown {
    const spoken = () => media.wishesOf('speech');
    const [sent] = attachments;
    switch (kind) {
      case 'image-prompt':
        return writeImagePrompt(asked);
      case 'video-prompt':
        return writeVideoPrompts(asked);
      case 'motion':
        return describeMotion(asked);
      case 'performance':
        return describePerformance(asked);
      case 'music':
        return describeMusic(asked);
      case 'image':
        return sent && describePicture(sent);
      case 'window':
      case 'shot':
        return sent && describeWindow(asked, sent);
      case 'transcription':
        return sent && transcribe(sent, spoken());
      case 'audio-review':
        return sent && reviewSound(sent, spoken(), text);
    }
  }

  texts.on(async question => {
    const read = readQuestion(question);
    if (!read) return undefined;
    const { model, text, attachments } = question;
    questions.push({ model, kind: read.kind, text, attachments });
    if (questions.length > remembered) questions.shift();
    const answer = await answerTo(read.kind, read.asked, question);
    return { text: asModelsWrite(answer), seconds: Math.min(1.5, taskSeconds / 4) };
  });
}
