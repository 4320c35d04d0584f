/** The languages of each row, in this order: those of Tavio's screens, and Ukrainian. */
const CODES = ['es', 'en', 'fr', 'de', 'it', 'pt', 'ru', 'zh', 'ja', 'ar', 'ko', 'pl', 'ro', 'uk'];

/** What Tavio shows as it stands when the service refuses something. */
const TEXTS = {
  badCredentials: `
El correo o la contraseña no son correctos.
The email address or the password is not right.
L'adresse e-mail ou le mot de passe est incorrect.
Die E-Mail-Adresse oder das Passwort stimmt nicht.
L'indirizzo email o la password non sono corretti.
O email ou a palavra-passe não estão certos.
Неверный адрес эл. почты или пароль.
邮箱或密码不正确。
メールアドレスまたはパスワードが正しくありません。
البريد الإلكتروني أو كلمة المرور غير صحيحة.
이메일 주소나 비밀번호가 맞지 않아요.
Adres e-mail lub hasło jest nieprawidłowe.
Adresa de e-mail sau parola nu este corectă.
Неправильна адреса ел. пошти або пароль.`,
  emailTaken: `
Ese correo ya tiene una cuenta.
That email address already has an account.
Cette adresse e-mail a déjà un compte.
Zu dieser E-Mail-Adresse gibt es schon ein Konto.
Quell'indirizzo email ha già un account.
Esse email já tem conta.
У этого адреса уже есть аккаунт.
这个邮箱已有账号。
そのメールアドレスにはすでにアカウントがあります。
لهذا البريد الإلكتروني حساب بالفعل.
이미 계정이 있는 이메일 주소예요.
Ten adres e-mail ma już konto.
Această adresă de e-mail are deja cont.
Ця адреса вже має обліковий запис.`,
  invalidEmail: `
Ese correo no es válido.
That email address is not valid.
Cette adresse e-mail n'est pas valide.
Diese E-Mail-Adresse ist nicht gültig.
Quell'indirizzo email non è valido.
Esse email não é válido.
Проверьте адрес эл. почты.
这个邮箱地址无效。
正しいメールアドレスではありません。
هذا البريد الإلكتروني غير صحيح.
올바른 이메일 주소가 아니에요.
Ten adres e-mail jest nieprawidłowy.
Această adresă de e-mail nu este validă.
Ця адреса ел. пошти неправильна.`,
  badEmailDomain: `
Ese dominio no puede recibir correo.
That domain cannot receive email.
Ce domaine ne peut pas recevoir d'e-mails.
Diese Domain kann keine E-Mails empfangen.
Quel dominio non può ricevere email.
Esse domínio não pode receber emails.
Этот домен не принимает почту.
这个域名无法接收邮件。
そのドメインではメールを受信できません。
لا يمكن لهذا النطاق استقبال البريد.
이 도메인은 이메일을 받을 수 없어요.
Ta domena nie może odbierać poczty.
Acest domeniu nu poate primi e-mailuri.
Цей домен не приймає пошту.`,
  weakPassword: `
La contraseña necesita al menos 8 caracteres.
The password needs at least 8 characters.
Le mot de passe doit contenir au moins 8 caractères.
Das Passwort braucht mindestens 8 Zeichen.
La password deve avere almeno 8 caratteri.
A palavra-passe precisa de, pelo menos, 8 caracteres.
В пароле должно быть не меньше 8 символов.
密码至少需要 8 个字符。
パスワードは8文字以上にしてください。
يجب أن تتكون كلمة المرور من 8 أحرف على الأقل.
비밀번호는 8자 이상이어야 해요.
Hasło musi mieć co najmniej 8 znaków.
Parola trebuie să aibă cel puțin 8 caractere.
Пароль повинен мати щонайменше 8 символів.`,
  noSuchPerson: `
Esa persona no existe.
That person does not exist.
Cette personne n'existe pas.
Diese Person gibt es nicht.
Questa persona non esiste.
Essa pessoa não existe.
Такого человека нет.
找不到这个人。
その人は見つかりません。
هذا الشخص غير موجود.
없는 사람이에요.
Nie ma takiej osoby.
Această persoană nu există.
Такої людини немає.`,
  alreadyContact: `
Ya está en tus contactos.
Already in your contacts.
Déjà dans vos contacts.
Schon in deinen Kontakten.
È già tra i tuoi contatti.
Já está nos teus contactos.
Уже есть в ваших контактах.
已在你的联系人中。
すでに連絡先に登録されています。
موجود في جهات اتصالك بالفعل.
이미 연락처에 있어요.
Ta osoba jest już w kontaktach.
Este deja în contactele tale.
Уже є у ваших контактах.`,
  noSuchGroup: `
Ese grupo no existe.
That group does not exist.
Ce groupe n'existe pas.
Diese Gruppe gibt es nicht.
Questo gruppo non esiste.
Esse grupo não existe.
Такой группы нет.
找不到这个群组。
そのグループは見つかりません。
هذه المجموعة غير موجودة.
없는 그룹이에요.
Nie ma takiej grupy.
Acest grup nu există.
Такої групи немає.`,
  onlyAdmins: `
Eso solo lo hacen los administradores.
Only administrators can do that.
Seuls les administrateurs peuvent le faire.
Das können nur Administratoren.
Possono farlo solo gli amministratori.
Só os administradores podem fazer isso.
Это могут только администраторы.
只有管理员才能这样做。
管理者だけができる操作です。
هذا متاح للمشرفين فقط.
관리자만 할 수 있어요.
Mogą to zrobić tylko administratorzy.
Doar administratorii pot face asta.
Це можуть лише адміністратори.`,
  groupNeedsName: `
El grupo necesita un nombre.
The group needs a name.
Le groupe a besoin d'un nom.
Die Gruppe braucht einen Namen.
Il gruppo ha bisogno di un nome.
O grupo precisa de um nome.
Группе нужно название.
群组需要一个名称。
グループには名前が必要です。
تحتاج المجموعة إلى اسم.
그룹 이름이 필요해요.
Grupa potrzebuje nazwy.
Grupul are nevoie de un nume.
Групі потрібна назва.`,
};

export type TextName = keyof typeof TEXTS;

/** The text in the first of the wanted languages that there is; in English without one. */
export function textIn(wanted: string[], name: TextName): string {
  const known = wanted.find((code) => CODES.includes(code)) ?? 'en';
  return TEXTS[name].trim().split('\n')[CODES.indexOf(known)] ?? '';
}

/** The languages of an Accept-Language header, as browsers order them: the most wanted first. */
export function readAcceptedLanguages(header = ''): string[] {
  return header.split(',').map((range) => range.trim().split(/[-;]/)[0]?.toLowerCase() ?? '');
}
