/** The languages in which Qwen clones and designs voices, with what is read aloud for a sample. */
export const voiceLanguages = [
  {
    value: 'zh',
    label: '中文',
    type: 'Chinese',
    script:
      '清晨的阳光穿过窗帘，落在书桌上。我泡了一杯热茶，翻开昨天没读完的那本书。窗外有鸟在叫，远处的街道慢慢热闹起来。其实生活里最好的时刻，常常就是这样安静又平常。你今天过得怎么样？',
  },
  {
    value: 'en',
    label: '英文',
    type: 'English',
    script:
      'The morning light came through the curtains and settled on my desk. I made a cup of tea and opened the book I had not finished. Birds were singing outside, and the street was slowly waking up. Some of the best moments are quiet ones. How has your day been?',
  },
  {
    value: 'de',
    label: '德语',
    type: 'German',
    script:
      'Das Morgenlicht fiel durch die Vorhänge auf meinen Schreibtisch. Ich kochte mir einen Tee und schlug das Buch auf, das ich noch nicht zu Ende gelesen hatte. Draußen sangen die Vögel. Die schönsten Augenblicke sind oft die stillen. Wie war dein Tag?',
  },
  {
    value: 'it',
    label: '意大利语',
    type: 'Italian',
    script:
      'La luce del mattino entrava dalle tende e si posava sulla scrivania. Ho preparato un tè e ho riaperto il libro che non avevo finito. Fuori cantavano gli uccelli. I momenti più belli sono spesso quelli tranquilli. Com’è andata la tua giornata?',
  },
  {
    value: 'pt',
    label: '葡萄牙语',
    type: 'Portuguese',
    script:
      'A luz da manhã entrava pelas cortinas e pousava na mesa. Preparei um chá e abri o livro que ainda não tinha terminado. Lá fora os pássaros cantavam. Os melhores momentos são muitas vezes os mais calmos. Como foi o seu dia?',
  },
  {
    value: 'es',
    label: '西班牙语',
    type: 'Spanish',
    script:
      'La luz de la mañana entraba por las cortinas y caía sobre el escritorio. Preparé un té y abrí el libro que no había terminado. Fuera cantaban los pájaros. Los mejores momentos suelen ser los más tranquilos. ¿Qué tal ha ido tu día?',
  },
  {
    value: 'ja',
    label: '日语',
    type: 'Japanese',
    script:
      '朝の光がカーテン越しに机の上へ差し込んできました。温かいお茶をいれて、昨日読みかけの本を開きます。外では鳥が鳴き、通りが少しずつにぎやかになっていきます。いちばん良い時間は、こんな静かなひとときかもしれません。今日はどんな一日でしたか。',
  },
  {
    value: 'ko',
    label: '韩语',
    type: 'Korean',
    script:
      '아침 햇살이 커튼 사이로 들어와 책상 위에 내려앉았습니다. 따뜻한 차를 한 잔 우리고 어제 읽다 만 책을 펼쳤습니다. 창밖에서는 새가 지저귀고 거리는 천천히 깨어납니다. 가장 좋은 순간은 늘 이렇게 조용합니다. 오늘 하루는 어땠나요?',
  },
  {
    value: 'fr',
    label: '法语',
    type: 'French',
    script:
      'La lumière du matin passait à travers les rideaux et se posait sur mon bureau. J’ai préparé un thé et rouvert le livre que je n’avais pas fini. Dehors, les oiseaux chantaient. Les plus beaux moments sont souvent les plus calmes. Comment s’est passée ta journée ?',
  },
  {
    value: 'ru',
    label: '俄语',
    type: 'Russian',
    script:
      'Утренний свет проходил сквозь шторы и ложился на стол. Я заварил чай и открыл книгу, которую вчера не дочитал. За окном пели птицы, улица понемногу просыпалась. Самые лучшие минуты часто бывают тихими. Как прошёл твой день?',
  },
] as const;

const fallback = voiceLanguages[0];

/** Chinese for a code that isn't known. */
export const voiceLanguage = (value: string) =>
  voiceLanguages.find(language => language.value === value) ?? fallback;
