#!/usr/bin/env node
// node speak.mjs FOLDER < LINES: speaks each line "name | language | voice | speed | pause | pace | text" and writes FOLDER/name, as raw 16-bit samples at 24000 Hz.
// The pause is the silence between two sentences in seconds, and the pace the highest number of letters per second. If they are empty, the voice decides.
// espeak-ng converts the words to phonemes, and the model speaks them. German has an engine of its own, at 16000 Hz.
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { InferenceSession, Tensor } from "onnxruntime-node";
import Pico from "@echogarden/svoxpico-wasm";

const read = path => readFileSync(new URL("model/" + path, import.meta.url));

// ---- Phonemes ----

const ESPEAK = { en: "en-gb", fr: "fr-fr" };      // other languages have the same name there

// The phonemes of espeak-ng, and the letters that the model knows for them. "^" ties two sounds to one.
const SOUNDS = { "a^ɪ^ə": "Iə", "a^ʊ^ə": "Wə", "a^ɪ": "I", "a^ʊ": "W", "e^ɪ": "A", "o^ʊ": "O", "ə^ʊ": "Q", "ɔ^ɪ": "Y", "d^ʒ": "ʤ", "t^ʃ": "ʧ", "d^z": "ʣ", "t^s": "ʦ" };
const ENGLISH = { ...SOUNDS, "e^ə": "ɛː", "i^ə": "ɪə", "iə": "ɪə", "ə^l": "ᵊl", "ɐ": "ə", "r": "ɹ", "x": "k", "ʔ": "t", "̃": "" };

const KANA = new Map(Array.from(("あa いi うɯ えe おo かka きkʲi くkɯ けke こko がɡa ぎɡʲi ぐɡɯ げɡe ごɡo さsa しɕi すsɨ せse そso ざʣa じʥi ずzɨ ぜʣe ぞʣo " +
  "たta ちʨi つʦɨ てte とto だda ぢʥi づzɨ でde どdo なna にɲi ぬnɯ ねne のno はha ひçi ふɸɯ へhe ほho ばba びbʲi ぶbɯ べbe ぼbo ぱpa ぴpʲi ぷpɯ ぺpe ぽpo " +
  "まma みmʲi むmɯ めme もmo やja ゆjɯ よjo らɾa りɾʲi るɾɯ れɾe ろɾo わβa をo ゔvɯ んN ーː っʔ 。. 、, ！! ？?").split(" "), pair => [pair[0], pair.slice(1)]));
const SMALL = { ゃ: "a", ゅ: "ɨ", ょ: "o", ぁ: "a", ぃ: "i", ぅ: "ɯ", ぇ: "e", ぉ: "o" };

/** The text has to be written in kana as it is spoken: わ and え for the particles, ー for a long vowel. */
function japanese(text) {
  let said = "";
  for (const c of text.replace(/[ァ-ヶ]/g, k => String.fromCharCode(k.charCodeAt(0) - 96)).replace(/う(?=[ぃぇぉ])/g, "わ"))
    said = c in SMALL ? said.slice(0, -1) + SMALL[c] : said + (KANA.get(c) ?? c);
  // The sound of ん depends on the next one.
  return said.replace(/([.,!?])(?=\S)/g, "$1 ").replace(/N(?=\s*[kɡ])/g, "ŋ").replace(/N(?=\s*[mbp])/g, "m").replace(/N(?=\s*[ɲɕʥʨ])/g, "ɲ").replace(/N(?=\s*[tdnszʣʦɾ])/g, "n").replaceAll("N", "ɴ");
}

function sounds(text, language) {
  if (language === "ja")
    return japanese(text);
  const parts = text.match(/[^.,!?;:…]+|[.,!?;:…]+/g).map(part => /^[.,!?;:…]/.test(part) ? part[0]
    : part.trim() && " " + execFileSync("espeak-ng", ["-q", "--ipa", "--tie=^", "-v", ESPEAK[language] ?? language.toLowerCase(), part.replace(/[¡¿]/g, "")]).toString().replace(/\([\^a-z-]+\)/g, "").trim().replace(/\s+/g, " "));
  let said = parts.join("").trim();
  for (const [from, to] of Object.entries(language === "en" ? ENGLISH : SOUNDS))
    said = said.replaceAll(from, to);
  // espeak-ng doesn't stress the word "I". Without a stress, the model would swallow it.
  if (language === "en") said = said.replace(/(?<!\S)I(?= )/g, "ˌI");
  return said.replace(/[\^-]/g, "").replaceAll("g", "ɡ");
}

// ---- The model ----

let model, letters;
/** @param voice The name of a file in "voices", or "a+b" for the sound of a with the melody of b. */
async function say(said, voice, speed, length = said.length) {
  model ??= await InferenceSession.create(new URL("model/model.onnx", import.meta.url).pathname, { intraOpNumThreads: 1 });
  letters ??= JSON.parse(read("letters.json"));
  const tokens = [...said].filter(c => c in letters).map(c => BigInt(letters[c]));
  // For each length of text, a voice has a style of 256 numbers: the first half for its sound, the second half for its melody.
  const [sound, melody = sound] = voice.split("+").map(name => new Float32Array(new Uint8Array(read(`voices/${name}.bin`)).buffer).subarray((length - 1) * 256, length * 256));
  const style = Float32Array.from([...sound.subarray(0, 128), ...melody.subarray(128)]);
  const { audio } = await model.run({
    tokens: new Tensor("int64", BigInt64Array.from([0n, ...tokens, 0n]), [1, tokens.length + 2]),
    style: new Tensor("float32", style, [1, 256]), speed: new Tensor("float32", [speed], [1]) });
  return Int16Array.from(audio.data, x => Math.max(-1, Math.min(1, x)) * 32767);
}

const SPANISH_PAUSE = .25;       // Spanish voices would not pause
const BEFORE = 720, AFTER = 3600;      // samples of silence that a sentence keeps

/** Removes the silence at both ends, and the click of a few milliseconds that the model sometimes adds at the end. */
function trim(samples) {
  const STEP = 240, loud = Array.from({ length: samples.length / STEP }, (_, i) => samples.subarray(i * STEP, (i + 1) * STEP).some(x => Math.abs(x) > 300));
  const last = loud.findLastIndex((_, i) => loud[i] && loud[i - 1] && loud[i - 2]);
  return samples.subarray(Math.max(0, loud.indexOf(true) * STEP - BEFORE), (last + 1) * STEP + AFTER);
}

/**
 * Speaks each sentence separately, with a pause between them. A short call ("¡Hola!") stays with the next sentence, because it would be unclear alone.
 * Voices speak long sentences faster than short ones. A sentence with more letters per second than `pace` is spoken again, more slowly.
 */
async function saySentences(text, language, voice, speed, pause, pace) {
  const all = [], { length } = sounds(text, language);
  for (const sentence of text.split(/(?<=[^¡¿.!?…]{5}[.!?…])\s+(?=[^.!?…]{6})/)) {
    const sayAt = async speed => trim(await say(sounds(sentence, language), voice, speed, length));
    let samples = await sayAt(speed);
    const tooFast = sentence.match(/\p{L}/gu).length / ((samples.length - BEFORE - AFTER) / 24000) / pace;
    if (tooFast > 1) samples = await sayAt(speed / tooFast);
    all.push(...new Int16Array(all.length && pause * 24000), ...samples);
  }
  return Int16Array.from(all);
}

// ---- German ----

let german;
/** There is only one German voice. The speakers differ in its pitch, in percent. */
async function sayGerman(text, pitch, speed) {
  const m = german?.m ?? await Pico(), allocate = n => m._malloc(n), at = a => m.HEAP32[a >> 2];
  const string = s => { const bytes = Buffer.from(s + "\0"), a = allocate(bytes.length); m.HEAPU8.set(bytes, a); return a; };
  const check = (result, what) => { if (result < 0) throw Error(`German voice: ${what} failed (${result})`); };
  if (!german) {
    const out = allocate(4), name = allocate(64), voice = string("voice");
    check(m._pico_initialize(allocate(2500000), 2500000, out), "start");
    const system = at(out);
    check(m._pico_createVoiceDefinition(system, voice), "voice");
    for (const file of ["de-DE_ta.bin", "de-DE_gl0_sg.bin"]) {
      m.FS.writeFile("/" + file, new Uint8Array(read("german/" + file)));
      check(m._pico_loadResource(system, string("/" + file), out), file);
      check(m._pico_getResourceName(system, at(out), name), "name");
      check(m._pico_addResourceToVoiceDefinition(system, voice, name), "resource");
    }
    check(m._pico_newEngine(system, voice, out), "engine");
    german = { m, engine: at(out) };
  }
  const said = `<volume level="35"><pitch level="${pitch}"><speed level="${speed * 100}">${text}</speed></pitch></volume>`, length = Buffer.byteLength(said) + 1, from = string(said);
  const count = allocate(4), kind = allocate(4), buffer = allocate(256), sound = [];
  for (let written = 0, busy; written < length;) {
    check(m._pico_putTextUtf8(german.engine, from + written, length - written, count), "text");
    written += m.HEAP16[count >> 1];
    do {
      check(busy = m._pico_getData(german.engine, buffer, 256, count, kind), "sound");
      sound.push(Buffer.from(m.HEAPU8.slice(buffer, buffer + m.HEAP16[count >> 1])));
    } while (busy === 201);
  }
  return fadeOut(shortenPauses(new Int16Array(new Uint8Array(Buffer.concat(sound)).buffer), 5600));
}

function shortenPauses(samples, longest) {
  let still = 0;
  return samples.filter(x => (still = Math.abs(x) < 40 ? still + 1 : 0) < longest);
}

/** The German voice ends some questions at full volume, such as "Findest du sie?". This sounds like another letter, so such an end is faded out. */
function fadeOut(samples) {
  const ABRUPT = 640, FADE = 1600;         // 40 and 100 ms
  const end = samples.findLastIndex(x => Math.abs(x) > 100);
  if (end - samples.findLastIndex(x => Math.abs(x) > 8000) < ABRUPT)
    for (let i = 0; i < FADE; i++) samples[end - i] *= Math.sin(i / FADE * Math.PI / 2) ** 2;
  return samples;
}

const folder = process.argv[2];
for (const line of readFileSync(0, "utf8").split("\n").filter(l => l.trim())) {
  const [name, language, voice, speed, pause, pace, text] = line.split("|").map(f => f.trim());
  writeFileSync(`${folder}/${name}`, language === "de" ? await sayGerman(text, voice, +speed)
    : pause || language === "es" ? await saySentences(text, language, voice, +speed, +pause || SPANISH_PAUSE, +pace || Infinity)
    : await say(sounds(text, language), voice, +speed));
}
