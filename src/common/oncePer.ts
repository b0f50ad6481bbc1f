/** Works out an answer once for each object, which must never be changed in place. */
export function oncePer<Source extends object, Answer>(workOut: (source: Source) => Answer) {
  const answers = new WeakMap<Source, Answer>();
  return (source: Source): Answer => {
    let answer = answers.get(source);
    if (answer === undefined) {
      answer = workOut(source);
      answers.set(source, answer);
    }
    return answer;
  };
}
