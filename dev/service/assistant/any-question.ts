/*
 * Gives one fixed answer, in Russian and in English, to a question that has no scene of its own.
 * Both texts go to `reply.say` together and run in parallel: headings, a list, a quote, a table, a
 * formula and a code block, so that one reply exercises each kind of markup.
 */
import type { Script } from './scene.ts'

/** The answer to whatever no scene is for. It shows what answers are made of. */
export const answerAnyQuestion: Script = (reply) => reply.say(RUSSIAN, ENGLISH)

/**
 * `String.raw` keeps the backslash of `\sum` in the formula; a plain template would drop it. For
 * the same reason a backtick can't be escaped here, as its backslash would show in the text, so
 * backticks are put in as `${'```'}`. A dollar sign is plain text unless a brace follows it.
 */
const RUSSIAN = String.raw`Давайте разберёмся спокойно и по порядку. Начну с главного, а дальше — детали, которые помогут не застрять на полпути.

## С чего начать

Большое дело пугает, пока оно **не разбито на части**. Поэтому сначала — три коротких шага:

1. Запишите, какой результат вас порадует. Одной фразой, без уточнений.
2. Отделите то, что *нужно сделать вам*, от того, что можно поручить или отложить.
3. Выберите шаг на ближайшие полчаса — и начните с него.

> Если первый шаг занимает больше получаса, это ещё не шаг, а задача. Разделите её ещё раз.

## Сколько это займёт

| Этап | Время | Что получится |
| :--- | ---: | :--- |
| Подготовка | 20 мин | Список и порядок действий |
| Основная работа | 2 ч | Черновик, который уже можно показать |
| Проверка | 30 мин | Готовый результат без досадных мелочей |

Общее время легко прикинуть заранее: сложите оценки и добавьте запас на неожиданности.

$$T = (1 + k)\sum_{i=1}^{n} t_i$$

Здесь $t_i$ — время одного этапа, а $k$ — запас; обычно хватает $k = 0{,}3$.

## Если удобнее считать кодом

${'```'}python
stages = {"подготовка": 20, "работа": 120, "проверка": 30}
reserve = 0.3

total = sum(stages.values()) * (1 + reserve)
print(f"Понадобится примерно {total / 60:.1f} ч")
${'```'}

Для этих чисел выйдет около ${'`'}3.7 ч${'`'}. Расскажите чуть больше о вашей задаче — и я подстрою план под неё.`

/**
 * Keep its structure and numbers in step with the Russian text. The closing figure follows from
 * the code block: 20 + 120 + 30 is 170 minutes, times 1.3 is 221, and divided by 60 that is 3.68,
 * printed as 3.7. Change a stage or the reserve and the last sentence has to change too, in both
 * languages.
 */
const ENGLISH = String.raw`Let's take this one calm step at a time. I'll start with what matters most and then add the details that keep you from getting stuck.

## Where to begin

A big task stops being scary once it is **split into parts**. Three short steps to start with:

1. Write down the result that would make you happy. One sentence is enough.
2. Separate what *only you* can do from what can wait or be handed over.
3. Pick a step for the next half hour and begin there.

> If the first step takes longer than half an hour, it is still a task. Split it once more.

## How long it takes

| Stage | Time | What you get |
| :--- | ---: | :--- |
| Preparation | 20 min | A list in the right order |
| Main work | 2 h | A draft that you can already show |
| Review | 30 min | A finished result without annoying slips |

To estimate the whole, add up the stages and leave some room for surprises:

$$T = (1 + k)\sum_{i=1}^{n} t_i$$

Here $t_i$ is the time of one stage and $k$ is the reserve; $k = 0.3$ is usually enough.

## The same in code

${'```'}python
stages = {"preparation": 20, "work": 120, "review": 30}
reserve = 0.3

total = sum(stages.values()) * (1 + reserve)
print(f"You will need about {total / 60:.1f} h")
${'```'}

With these numbers it is about ${'`'}3.7 h${'`'}. Tell me a little more about your task, and I'll fit the plan to it.`
