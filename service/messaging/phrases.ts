/** The languages of each row, in this order. */
const CODES = ['es', 'en', 'fr', 'de', 'it', 'pt', 'ru', 'zh', 'ja', 'ar', 'ko', 'pl', 'uk'];

/** What the service can translate; one line for each language, one block for each phrase. */
const TABLE = `
Hola
Hello
Bonjour
Hallo
Ciao
Olá
Привет
你好
こんにちは
مرحبا
안녕하세요
Cześć
Привіт

¿Cómo estás?
How are you?
Comment vas-tu ?
Wie geht es dir?
Come stai?
Como estás?
Как дела?
你好吗？
お元気ですか？
كيف حالك؟
어떻게 지내세요?
Jak się masz?
Як справи?

Hola, ¿cómo estás?
Hello, how are you?
Bonjour, comment vas-tu ?
Hallo, wie geht es dir?
Ciao, come stai?
Olá, como estás?
Привет, как дела?
你好，最近怎么样？
こんにちは、お元気ですか？
مرحبا، كيف حالك؟
안녕하세요, 어떻게 지내세요?
Cześć, jak się masz?
Привіт, як справи?

Buenos días
Good morning
Bonne matinée
Guten Morgen
Buongiorno
Bom dia
Доброе утро
早上好
おはようございます
صباح الخير
좋은 아침이에요
Dzień dobry
Доброго ранку

Muchas gracias
Thank you very much
Merci beaucoup
Vielen Dank
Grazie mille
Muito obrigado
Большое спасибо
非常感谢
どうもありがとうございます
شكرا جزيلا
정말 감사합니다
Dziękuję bardzo
Щиро дякую

Hasta mañana
See you tomorrow
À demain
Bis morgen
A domani
Até amanhã
До завтра
明天见
また明日
أراك غدا
내일 봐요
Do jutra
До завтра

¿A qué hora quedamos?
What time shall we meet?
À quelle heure on se retrouve ?
Um wie viel Uhr treffen wir uns?
A che ora ci vediamo?
A que horas nos encontramos?
Во сколько встречаемся?
我们几点见面？
何時に会いましょうか？
في أي ساعة نلتقي؟
몇 시에 만날까요?
O której się spotykamy?
О котрій зустрічаємося?

¡Qué alegría leerte!
How lovely to hear from you!
Quel plaisir de te lire !
Wie schön, von dir zu lesen!
Che gioia leggerti!
Que alegria ler-te!
Как приятно получить от тебя весточку!
收到你的消息真高兴！
連絡をもらえてうれしいです！
ما أسعدني برسالتك!
연락 받아서 정말 기뻐요!
Jak miło cię czytać!
Як приємно тебе читати!

Sí, me parece una idea estupenda.
Yes, I think that's a wonderful idea.
Oui, je trouve que c'est une excellente idée.
Ja, das finde ich eine wunderbare Idee.
Sì, mi sembra un'idea fantastica.
Sim, parece-me uma ideia fantástica.
Да, по-моему, это отличная идея.
好，我觉得这个主意太棒了。
はい、とてもいい考えだと思います。
نعم، أعتقد أنها فكرة رائعة.
네, 정말 좋은 생각인 것 같아요.
Tak, myślę, że to wspaniały pomysł.
Так, думаю, це чудова ідея.

Todavía no lo sé, te lo digo esta noche.
I don't know yet, I'll tell you tonight.
Je ne sais pas encore, je te le dis ce soir.
Ich weiß es noch nicht, ich sage es dir heute Abend.
Non lo so ancora, te lo dico stasera.
Ainda não sei, digo-te hoje à noite.
Пока не знаю, скажу тебе вечером.
我还不知道，今晚告诉你。
まだわからないので、今夜お伝えします。
لا أعرف بعد، سأخبرك الليلة.
아직 모르겠어요, 오늘 밤에 말해 줄게요.
Jeszcze nie wiem, powiem ci wieczorem.
Ще не знаю, скажу тобі ввечері.

Aquí llueve desde esta mañana.
It has been raining here since this morning.
Ici, il pleut depuis ce matin.
Hier regnet es seit heute Morgen.
Qui piove da stamattina.
Aqui chove desde esta manhã.
Здесь с утра идёт дождь.
这里从早上就一直在下雨。
こちらは今朝からずっと雨です。
المطر يهطل هنا منذ الصباح.
여기는 아침부터 비가 와요.
Tu pada od rana.
Тут з ранку йде дощ.

Cuéntame más cuando tengas un rato.
Tell me more when you have a moment.
Raconte-moi la suite quand tu auras un moment.
Erzähl mir mehr, wenn du einen Moment hast.
Raccontami di più quando hai un attimo.
Conta-me mais quando tiveres um momento.
Расскажи подробнее, когда будет минутка.
有空的时候再跟我多说说。
時間があるときに、もっと聞かせてください。
أخبرني بالمزيد عندما يكون لديك وقت.
시간 날 때 더 이야기해 주세요.
Opowiedz mi więcej, gdy znajdziesz chwilę.
Розкажи більше, коли матимеш хвилинку.

Gracias a ti, de verdad.
Thank you, really.
Merci à toi, vraiment.
Ich danke dir, wirklich.
Grazie a te, davvero.
Obrigada eu, a sério.
Спасибо тебе, правда.
真的谢谢你。
こちらこそ、本当にありがとう。
شكرا لك أنت، حقا.
제가 정말 고마워요.
To ja dziękuję, naprawdę.
Це я тобі дякую, справді.

Mensaje de voz
Voice message
Message vocal
Sprachnachricht
Messaggio vocale
Mensagem de voz
Голосовое сообщение
语音消息
音声メッセージ
رسالة صوتية
음성 메시지
Wiadomość głosowa
Голосове повідомлення
`;

/**
 * The trim matters: the table starts with a line break, and without it the first block would begin
 * with an empty line, which would put 'Hola' under 'en' and move every later line of that block by
 * one. An empty line is what separates phrases, so none may stand inside a block.
 */
const phrases = TABLE.trim()
  .split('\n\n')
  .map((block) => {
    const texts = block.split('\n');
    // Position alone decides the language: the third line of a block, such as 'Bonjour', belongs
    // to the third code, 'fr'. A line left out in the middle would shift all those after it
    // without any error.
    return new Map(CODES.map((code, index) => [code, texts[index] ?? '']));
  });

/**
 * Every wording in every language leads to the whole phrase, so a search needs no source language.
 * If two phrases share a simplified text, the later one in the table wins. This runs while the
 * module loads and relies on simplify being a hoisted function; as a const further down it would
 * not exist yet.
 */
const byText = new Map(
  phrases.flatMap((phrase) => [...phrase.values()].map((text) => [simplify(text), phrase])),
);

/** The phrase in the other language, when the table has it. */
export function findPhrase(text: string, language: string): string | undefined {
  // 'hello!' becomes 'hello', finds the phrase of 'Hola' and gives 'Bonjour' for 'fr'. An unknown
  // text and an unknown language both give undefined.
  return byText.get(simplify(text))?.get(language);
}

/** People leave out capitals, accents and punctuation marks. */
function simplify(text: string): string {
  // The order counts. NFKD splits 'ó' into 'o' and a combining accent, which only then can be
  // removed as a mark. If punctuation were replaced first, the accent would turn into a space and
  // 'cómo' into 'co mo'. As it stands, '¿Cómo estás?' becomes 'como estas', the same as the
  // Portuguese 'Como estás?'. Letters that don't split, such as the Polish 'ł', have to be typed
  // as they are.
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}
