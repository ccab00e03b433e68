/*
 * Holds the release notes that come with the app: the shape of an entry and the list itself. The
 * list is plain data and nothing here filters it, so code that reads it has to apply platforms,
 * flag and requires itself; an entry that leaves one out isn't limited by it. The entries share
 * one date, so the date can't put them in order. Their place in the list does, and a new entry
 * belongs at the front.
 */
import type { LanguageCode } from '../../foundation/locale/language';
import type { FeatureFlag } from '../../foundation/remote/feature-flags';

/** Where an app may run; on a computer several of these hold at once. */
export type PlatformTag = 'android' | 'ios' | 'web' | 'desktop' | 'windows' | 'macos' | 'linux';

/** One piece of news in the release notes that come with the app. */
export interface WhatsNewEntry {
  /** Words joined by hyphens. Installs remember it, so it stays as it is. */
  readonly id: string;
  /** The day on which it came: "2026-12-26". */
  readonly date: string;
  /** A page of the documentation, optionally with "#" and an anchor. */
  readonly docs?: string;
  /** On these platforms only. */
  readonly platforms?: readonly PlatformTag[];
  /** Only while this feature is on. */
  readonly flag?: FeatureFlag;
  /** What the user needs besides the app. */
  readonly requires?: readonly 'account'[];
  /**
   * The Record makes each language compulsory: an entry that lacks one doesn't compile, and a new
   * LanguageCode breaks the list until each entry has a title and a body for it. What the compiler
   * can't notice is the wording. Many bodies quote names from the app's screens in the reader's
   * language, such as “Files” in English and „Dateien“ in German, so when such a name changes, the
   * text here has to change with it.
   */
  readonly text: Readonly<Record<LanguageCode, { readonly title: string; readonly body: string }>>;
}

/** The newest first. */
export const WHATS_NEW: readonly WhatsNewEntry[] = [
  {
    id: 'cw',
    date: '2026-12-26',
    platforms: ['android', 'ios', 'desktop'],
    flag: 'cw',
    text: {
      en: {
        title: 'Morse code',
        body: 'Under “CW” the app writes down the Morse code that it hears, and sends what you type. Buttons put in what you send often, and a chart shows every sign.',
      },
      de: {
        title: 'Morsen',
        body: 'Unter „CW“ schreibt die App mit, was sie an Morsezeichen hört, und sendet, was Sie tippen. Knöpfe setzen ein, was Sie oft senden, und eine Tabelle zeigt alle Zeichen.',
      },
      es: {
        title: 'Código morse',
        body: 'En “CW” la app escribe el morse que oye y transmite lo que usted teclea. Unos botones insertan lo que envía a menudo, y una tabla muestra todos los signos.',
      },
      fr: {
        title: 'Code morse',
        body: 'Sous « CW », l’application écrit le morse qu’elle entend et émet ce que vous tapez. Des boutons insèrent ce que vous envoyez souvent, et un tableau montre tous les signes.',
      },
      it: {
        title: 'Codice Morse',
        body: 'In “CW” l’app scrive il Morse che sente e trasmette ciò che Lei digita. Dei pulsanti inseriscono ciò che invia spesso, e una tabella mostra tutti i segni.',
      },
      ja: {
        title: 'モールス信号',
        body: '「CW」では、聞こえたモールス信号を文字にし、入力した文を送信します。よく送る文はボタンで入力でき、符号の一覧表もあります。',
      },
      ms: {
        title: 'Kod Morse',
        body: 'Di “CW”, apl menulis kod Morse yang didengarnya, dan menghantar apa yang anda taip. Butang memasukkan teks yang kerap dihantar, dan carta menunjukkan setiap tanda.',
      },
      'pt-BR': {
        title: 'Código Morse',
        body: 'Em “CW”, o app escreve o Morse que ouve e transmite o que você digita. Botões inserem o que você envia com frequência, e uma tabela mostra todos os sinais.',
      },
      tr: {
        title: 'Mors kodu',
        body: '“CW” altında uygulama duyduğu Mors kodunu yazıya döker ve yazdıklarınızı gönderir. Düğmeler sık gönderdiğiniz metinleri ekler, bir tablo da tüm işaretleri gösterir.',
      },
    },
  },
  {
    id: 'sstv',
    date: '2026-12-26',
    platforms: ['android', 'ios', 'desktop'],
    flag: 'sstv',
    text: {
      en: {
        title: 'Pictures by radio',
        body: 'Receive slow-scan television, also from the space station, under “SSTV”: every picture is kept with its sender and its sound. Send your own, made of a photo or a card.',
      },
      de: {
        title: 'Bilder über Funk',
        body: 'Empfangen Sie Slow-Scan-Television, auch von der Raumstation, unter „SSTV“: Jedes Bild bleibt mit Absender und Ton erhalten. Senden Sie eigene, aus einem Foto oder einer Karte.',
      },
      es: {
        title: 'Imágenes por radio',
        body: 'Reciba televisión de barrido lento, también de la estación espacial, en “SSTV”: cada imagen se guarda con su remitente y su sonido. Envíe las suyas, hechas con una foto o una tarjeta.',
      },
      fr: {
        title: 'Images par radio',
        body: 'Recevez la télévision à balayage lent, y compris depuis la station spatiale, sous « SSTV » : chaque image est gardée avec son expéditeur et son son. Envoyez les vôtres, à partir d’une photo ou d’une carte.',
      },
      it: {
        title: 'Immagini via radio',
        body: 'Riceva la televisione a scansione lenta, anche dalla stazione spaziale, in “SSTV”: ogni immagine resta con il mittente e il suono. Invii le Sue, da una foto o da una cartolina.',
      },
      ja: {
        title: '無線で画像',
        body: '「SSTV」で、宇宙ステーションからのものも含めてスロースキャンテレビを受信できます。画像は送信局と音声とともに保存されます。写真やカードから作った画像を送ることもできます。',
      },
      ms: {
        title: 'Gambar melalui radio',
        body: 'Terima televisyen imbasan perlahan, juga dari stesen angkasa, di “SSTV”: setiap gambar disimpan dengan penghantar dan bunyinya. Hantar gambar anda sendiri, daripada foto atau kad.',
      },
      'pt-BR': {
        title: 'Imagens por rádio',
        body: 'Receba televisão de varredura lenta, também da estação espacial, em “SSTV”: cada imagem fica guardada com o remetente e o som. Envie as suas, feitas de uma foto ou de um cartão.',
      },
      tr: {
        title: 'Telsizle resim',
        body: '“SSTV” altında, uzay istasyonundan gelenler dahil yavaş taramalı televizyon resimleri alın: her resim göndereni ve sesiyle saklanır. Bir fotoğraftan ya da karttan yaptığınız kendi resminizi gönderin.',
      },
    },
  },
  {
    id: 'files-by-radio',
    date: '2026-12-26',
    flag: 'files',
    text: {
      en: {
        title: 'Files by radio',
        body: 'Send a photo or any other file to one station, or to everyone listening, without the internet: under “Files”. Pieces that got lost are sent again until the file is whole.',
      },
      de: {
        title: 'Dateien über Funk',
        body: 'Senden Sie ein Foto oder eine andere Datei ohne Internet an eine Station oder an alle, die zuhören: unter „Dateien“. Verlorene Stücke werden wiederholt, bis die Datei vollständig ist.',
      },
      es: {
        title: 'Archivos por radio',
        body: 'Envíe una foto o cualquier otro archivo a una estación, o a todos los que escuchan, sin internet: en “Archivos”. Las partes perdidas se repiten hasta que el archivo está completo.',
      },
      fr: {
        title: 'Fichiers par radio',
        body: 'Envoyez une photo ou tout autre fichier à une station, ou à tous ceux qui écoutent, sans internet : sous « Fichiers ». Les morceaux perdus sont renvoyés jusqu’à ce que le fichier soit complet.',
      },
      it: {
        title: 'File via radio',
        body: 'Invii una foto o qualsiasi altro file a una stazione, o a tutti quelli in ascolto, senza internet: in “File”. I pezzi persi vengono ripetuti finché il file è completo.',
      },
      ja: {
        title: '無線でファイル送信',
        body: '「ファイル」から、写真などのファイルを、特定の局または受信中の全員へインターネットなしで送れます。届かなかった部分は、ファイルが揃うまで送り直されます。',
      },
      ms: {
        title: 'Fail melalui radio',
        body: 'Hantar foto atau sebarang fail kepada satu stesen, atau semua yang mendengar, tanpa internet: di “Fail”. Bahagian yang hilang dihantar semula sehingga fail lengkap.',
      },
      'pt-BR': {
        title: 'Arquivos por rádio',
        body: 'Envie uma foto ou qualquer outro arquivo a uma estação, ou a todos que estão ouvindo, sem internet: em “Arquivos”. As partes perdidas são reenviadas até o arquivo ficar completo.',
      },
      tr: {
        title: 'Telsizle dosya',
        body: 'Bir fotoğrafı ya da başka bir dosyayı internet olmadan tek bir istasyona veya dinleyen herkese gönderin: “Dosyalar” altında. Kaybolan parçalar, dosya tamamlanana kadar yeniden gönderilir.',
      },
    },
  },
  {
    id: 'packet-terminal',
    date: '2026-12-26',
    flag: 'packet',
    text: {
      en: {
        title: 'Packet terminal',
        body: 'Connect to mailboxes, nodes and other stations by radio, line by line, under “Packet”. When somebody calls you, the app asks before it answers.',
      },
      de: {
        title: 'Packet-Terminal',
        body: 'Verbinden Sie sich über Funk mit Mailboxen, Knoten und anderen Stationen, Zeile für Zeile, unter „Packet“. Werden Sie gerufen, fragt die App, bevor sie antwortet.',
      },
      es: {
        title: 'Terminal de packet',
        body: 'Conéctese por radio con buzones, nodos y otras estaciones, línea a línea, en “Packet”. Si alguien le llama, la app pregunta antes de contestar.',
      },
      fr: {
        title: 'Terminal packet',
        body: 'Connectez-vous par radio à des BBS, des nœuds et d’autres stations, ligne par ligne, sous « Packet ». Si l’on vous appelle, l’application demande avant de répondre.',
      },
      it: {
        title: 'Terminale packet',
        body: 'Si colleghi via radio a mailbox, nodi e altre stazioni, riga per riga, in “Packet”. Se qualcuno La chiama, l’app chiede prima di rispondere.',
      },
      ja: {
        title: 'パケットターミナル',
        body: '「パケット通信」から、メールボックスやノード、ほかの局へ無線で接続し、一行ずつやり取りできます。呼び出しを受けると、応答する前にアプリが確認します。',
      },
      ms: {
        title: 'Terminal paket',
        body: 'Sambung ke peti mel, nod dan stesen lain melalui radio, baris demi baris, di “Terminal”. Apabila ada yang memanggil anda, apl bertanya sebelum menjawab.',
      },
      'pt-BR': {
        title: 'Terminal de packet',
        body: 'Conecte-se por rádio a caixas de correio, nós e outras estações, linha por linha, em “Packet”. Quando alguém chama você, o app pergunta antes de atender.',
      },
      tr: {
        title: 'Paket terminali',
        body: '“Paket” altında posta kutularına, node’lara ve diğer istasyonlara telsizle satır satır bağlanın. Biri sizi çağırdığında uygulama yanıtlamadan önce sorar.',
      },
    },
  },
  {
    id: 'start-with-computer',
    date: '2026-12-26',
    platforms: ['desktop'],
    text: {
      en: {
        title: 'Starts with your computer',
        body: 'The station can run as soon as you sign in. Switch it on under Radio, “Run in the background”.',
      },
      de: {
        title: 'Startet mit dem Computer',
        body: 'Die Station kann laufen, sobald Sie sich anmelden. Einschalten lässt es sich unter „Funk“, „Im Hintergrund laufen“.',
      },
      es: {
        title: 'Arranca con el ordenador',
        body: 'La estación puede funcionar en cuanto usted inicie sesión. Actívelo en “Radio”, “Funcionar en segundo plano”.',
      },
      fr: {
        title: 'Démarre avec l’ordinateur',
        body: 'La station peut fonctionner dès l’ouverture de session. Activez-le sous « Radio », « Fonctionner en arrière-plan ».',
      },
      it: {
        title: 'Si avvia con il computer',
        body: 'La stazione può funzionare appena accede al computer. Si attiva in “Radio”, “Esegui in background”.',
      },
      ja: {
        title: 'コンピューターと一緒に起動',
        body: 'サインインするとすぐに局を動かせます。「無線」の「バックグラウンドで動かす」で有効にできます。',
      },
      ms: {
        title: 'Bermula bersama komputer',
        body: 'Stesen boleh berjalan sebaik sahaja anda log masuk. Hidupkannya di “Radio”, “Berjalan di latar belakang”.',
      },
      'pt-BR': {
        title: 'Inicia com o computador',
        body: 'A estação pode iniciar assim que você faz login no computador. Ative em Rádio, “Executar em segundo plano”.',
      },
      tr: {
        title: 'Bilgisayarla birlikte başlar',
        body: 'İstasyon, siz oturum açar açmaz çalışmaya başlayabilir. “Telsiz” altındaki “Arka planda çalışma” sayfasından açın.',
      },
    },
  },
  {
    id: 'live-map',
    date: '2026-12-26',
    text: {
      en: {
        title: 'Everything heard, on a map',
        body: 'Stations, objects and their tracks move on the map as their packets come in.',
      },
      de: {
        title: 'Alles Gehörte auf einer Karte',
        body: 'Stationen, Objekte und ihre Spuren bewegen sich auf der Karte, sobald ihre Pakete eintreffen.',
      },
      es: {
        title: 'Todo lo recibido, en un mapa',
        body: 'Las estaciones, los objetos y sus recorridos se mueven en el mapa a medida que llegan sus paquetes.',
      },
      fr: {
        title: 'Tout ce qui est reçu, sur une carte',
        body: 'Les stations, les objets et leurs traces évoluent sur la carte à mesure que leurs trames arrivent.',
      },
      it: {
        title: 'Tutto ciò che si riceve, su una mappa',
        body: 'Stazioni, oggetti e tracce si muovono sulla mappa man mano che arrivano i loro pacchetti.',
      },
      ja: {
        title: '受信したすべてを地図に',
        body: 'パケットが届くたびに、局やオブジェクトとその軌跡が地図の上で動きます。',
      },
      ms: {
        title: 'Semua yang didengar, pada peta',
        body: 'Stesen, objek dan jejaknya bergerak pada peta apabila paketnya tiba.',
      },
      'pt-BR': {
        title: 'Tudo o que foi ouvido, em um mapa',
        body: 'Estações, objetos e seus trajetos se movem no mapa à medida que seus pacotes chegam.',
      },
      tr: {
        title: 'Duyulan her şey haritada',
        body: 'Paketler geldikçe istasyonlar, nesneler ve izleri haritada hareket eder.',
      },
    },
  },
  {
    id: 'iss-passes',
    date: '2026-12-26',
    text: {
      en: {
        title: 'When the ISS comes by',
        body: 'The ISS page lists the passes over your station, reminds you of them, and shows who was heard through it.',
      },
      de: {
        title: 'Wann die ISS vorbeikommt',
        body: 'Die ISS-Seite nennt die Überflüge über Ihrer Station, erinnert Sie daran und zeigt, wer über sie gehört wurde.',
      },
      es: {
        title: 'Cuándo pasa la ISS',
        body: 'La página de la ISS muestra los pasos sobre su estación, le avisa de ellos y enseña a quién se ha oído a través de ella.',
      },
      fr: {
        title: 'Quand l’ISS passe',
        body: 'La page ISS donne les passages au-dessus de votre station, vous les rappelle et montre qui a été entendu par son relais.',
      },
      it: {
        title: 'Quando passa la ISS',
        body: 'La pagina ISS elenca i passaggi sopra la Sua stazione, glieli ricorda e mostra chi è stato ascoltato tramite essa.',
      },
      ja: {
        title: 'ISS が上空を通るとき',
        body: 'ISS のページには、ご自分の局の上空を通る時刻と、ISS 経由で受信した局が表示されます。パスの前に通知もします。',
      },
      ms: {
        title: 'Apabila ISS melintas',
        body: 'Halaman ISS menyenaraikan lintasan di atas stesen anda, mengingatkan anda, dan menunjukkan siapa yang didengar melaluinya.',
      },
      'pt-BR': {
        title: 'Quando a ISS passa',
        body: 'A página da ISS lista as passagens sobre a sua estação, avisa você e mostra quem foi ouvido por meio dela.',
      },
      tr: {
        title: 'ISS ne zaman geçiyor',
        body: 'ISS sayfası istasyonunuzun üzerinden geçişleri listeler, hatırlatır ve onun üzerinden kimlerin duyulduğunu gösterir.',
      },
    },
  },
  {
    id: 'packet-composer',
    date: '2026-12-26',
    text: {
      en: {
        title: 'Packets of your own',
        body: 'The packet composer has a form for every kind of packet, checks it while you type, and sends it once or again and again.',
      },
      de: {
        title: 'Eigene Pakete',
        body: 'Der Paketeditor hat für jede Art von Paket ein Formular, prüft es beim Tippen und sendet es einmal oder immer wieder.',
      },
      es: {
        title: 'Sus propios paquetes',
        body: 'El editor de paquetes tiene un formulario para cada tipo, lo comprueba mientras escribe y lo envía una vez o de forma repetida.',
      },
      fr: {
        title: 'Vos propres trames',
        body: 'L’éditeur de trames a un formulaire pour chaque type de trame, la vérifie pendant la saisie et l’envoie une fois ou régulièrement.',
      },
      it: {
        title: 'Pacchetti su misura',
        body: 'L’editor di pacchetti ha un modulo per ogni tipo, lo controlla mentre scrive e lo invia una volta o ripetutamente.',
      },
      ja: {
        title: '自分でパケットを作成',
        body: 'パケット作成画面には種類ごとのフォームがあり、入力中に確認しながら、一度だけでも繰り返しでも送信できます。',
      },
      ms: {
        title: 'Paket anda sendiri',
        body: 'Editor paket mempunyai borang untuk setiap jenis paket, menyemaknya semasa anda menaip, dan menghantarnya sekali atau berulang kali.',
      },
      'pt-BR': {
        title: 'Seus próprios pacotes',
        body: 'O editor de pacotes tem um formulário para cada tipo, confere enquanto você digita e envia uma vez ou repetidamente.',
      },
      tr: {
        title: 'Kendi paketleriniz',
        body: 'Paket oluşturucuda her paket türü için bir form vardır; siz yazarken denetler, bir kez ya da tekrar tekrar gönderir.',
      },
    },
  },
];
