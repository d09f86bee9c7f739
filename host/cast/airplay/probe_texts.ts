/** Spanish first, then English. */
export type Texts = readonly [spanish: string, english: string];

/**
 * Also the key type of `stageLabels`, so a name added here doesn't compile until it has a label
 * there.
 */
export type StageName = "info" | "features" | "pairing" | "control" | "producer" | "video";

/**
 * `Record` over `StageName` asks for one pair per stage: a left-out or misspelled key is a compile
 * error, and so is a pair with just one language.
 */
export const stageLabels: Readonly<Record<StageName, Texts>> = {
  info: ["Datos del receptor", "What the receiver says of itself"],
  features: ["Funciones anunciadas", "Announced features"],
  pairing: ["Emparejamiento transitorio (HAP/SRP)", "Transient pairing (HAP/SRP)"],
  control: ["Canal RTSP cifrado", "Encrypted RTSP channel"],
  producer: ["Video H.264 de este dispositivo", "H.264 video of this device"],
  video: ["Cinco segundos de video", "Five seconds of video"],
};

/**
 * A key that is also a `StageName` holds the text for that stage's success; the others tell why a
 * stage failed or never ran. `noVideo` and `noTransient` go with `features`, for example, while
 * `skipped` and `unreachable` fit more than one stage. `as const satisfies` checks each entry as a
 * pair and still keeps the exact keys, so `details.noVidio` fails to compile; annotated as
 * `Record<string, Texts>`, it would be accepted. No type ties these keys to `StageName`, so a new
 * stage needs its texts added here by hand.
 */
export const details = {
  info: ["El receptor respondió con sus datos.", "The receiver answered with its data."],
  noInfo: ["El receptor no respondió con datos válidos.", "The receiver didn't answer with valid data."],
  features: [
    "Anuncia video AirPlay 2 y emparejamiento sin código.",
    "It announces AirPlay 2 video and pairing without a code.",
  ],
  noVideo: [
    "No anuncia video AirPlay 2: solo admite el AirPlay antiguo o la duplicación de pantalla.",
    "It announces no AirPlay 2 video: it takes only the older AirPlay or a copy of the screen.",
  ],
  noTransient: ["No anuncia el emparejamiento sin código.", "It doesn't announce pairing without a code."],
  pairing: ["La clave de sesión quedó comprobada por ambos lados.", "Both sides have verified the session key."],
  wantsCode: [
    "El receptor exige un código que muestra en su pantalla.",
    "The receiver wants a code that its screen shows.",
  ],
  otherPairing: [
    "El receptor no responde al emparejamiento de AirPlay 2.",
    "The receiver doesn't answer the pairing of AirPlay 2.",
  ],
  wrongProof: ["El receptor rechazó la prueba del código.", "The receiver refused the proof of the code."],
  control: ["El receptor respondió a una consulta cifrada.", "The receiver answered an encrypted question."],
  noControl: ["El receptor no respondió a la consulta cifrada.", "The receiver didn't answer the encrypted question."],
  producer: ["El video de prueba está listo.", "The test video is ready."],
  noProducer: ["El video de prueba no está disponible.", "The test video isn't available."],
  video: ["El receptor reprodujo el video de prueba.", "The receiver played the test video."],
  noPlayback: ["El receptor no reprodujo el video de prueba.", "The receiver didn't play the test video."],
  skipped: ["Falta una etapa anterior.", "An earlier stage is missing."],
  unreachable: ["No se pudo abrir la conexión.", "The connection couldn't be opened."],
} as const satisfies Record<string, Texts>;

/**
 * How a whole test ended, with advice that differs by cause: `blocked` sends the user to the
 * receiver's settings, `failed` to its power and network. `satisfies` demands both a summary and a
 * next step for each outcome, in both languages, and keeps the three keys exact for those who look
 * them up.
 */
export const outcomes = {
  ready: {
    summary: ["El receptor está listo.", "The receiver is ready."],
    nextStep: ["Puedes enviarle una película.", "You can send a film to it."],
  },
  blocked: {
    summary: ["El receptor no permite el envío.", "The receiver doesn't allow sending."],
    nextStep: [
      "Busca en los ajustes de AirPlay del receptor la opción de permitir a cualquiera de la misma red, o usa otro receptor.",
      "Look in the receiver's AirPlay settings for a way to allow everyone on the same network, or use another receiver.",
    ],
  },
  failed: {
    summary: ["La prueba no llegó hasta el final.", "The test didn't get to its end."],
    nextStep: [
      "Comprueba que el receptor esté encendido y en la misma red, y repite la prueba.",
      "Check that the receiver is turned on and in the same network, and repeat the test.",
    ],
  },
} as const satisfies Record<string, { summary: Texts; nextStep: Texts }>;
