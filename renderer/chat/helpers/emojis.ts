const list = (emojis: string) => emojis.trim().split(/\s+/);

/** In the order of their tabs. */
export const EMOJI_CATEGORIES = [
  {
    key: 'emoji.categories.smileys',
    tab: '😀',
    emojis: list(`
      😀 😃 😄 😁 😆 😅 🤣 😂 🙂 🙃 😉 😊 😇 🥰 😍 🤩 😘 😗 😚 😙 😋 😛 😜 🤪 😝 🤑 🤗 🤭 🤫 🤔
      🤐 🤨 😐 😑 😶 😏 😒 🙄 😬 🤥 😌 😔 😪 🤤 😴 😷 🤒 🤕 🤢 🤮 🤧 🥵 🥶 🥴 😵 🤯 🤠 🥳 😎 🤓
      🧐 😕 😟 🙁 😮 😯 😲 😳 🥺 😦 😨 😰 😢 😭 😡 💀 💩 🤡 👻 👽`),
  },
  {
    key: 'emoji.categories.gestures',
    tab: '👍',
    emojis: list(`
      👍 👎 👌 🤌 🤏 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 👇 ☝️ ✋ 🤚 🖐️ 🖖 👋 ✊ 👊 🤛 🤜 👏 🙌 👐 🤲 🤝 🙏
      ✍️ 💅 💪 🦾 👂 👃 👀 👅 👄 🤳`),
  },
  {
    key: 'emoji.categories.hearts',
    tab: '❤️',
    emojis: list(`
      ❤️ 🧡 💛 💚 💙 💜 🖤 🤍 🤎 💔 ❣️ 💕 💞 💓 💗 💖 💘 💝 💟 ❤️‍🔥 ❤️‍🩹 💋 💌 🌸 🌺 🌹 🌷 🌼 💐 ✨`),
  },
  {
    key: 'emoji.categories.people',
    tab: '🧑',
    emojis: list(`
      👶 🧒 👦 👧 🧑 👨 👩 🧓 👴 👵 👮 🕵️ 👷 🧑‍⚕️ 🧑‍🎓 🧑‍🏫 🧑‍🍳 🧑‍🔧 🧑‍💻 🧑‍🎨 🧑‍🚀 🧑‍🚒 👪 👫 👬 👭 💑 🤰 🤱 🎅
      🤶 🦸 🙋 🙅 🙆 🤷 🤦 🧘 💃 🕺`),
  },
  {
    key: 'emoji.categories.nature',
    tab: '🐶',
    emojis: list(`
      🐶 🐱 🐭 🐹 🐰 🦊 🐻 🐼 🐨 🐯 🦁 🐮 🐷 🐸 🐵 🐔 🐧 🐦 🦆 🦉 🐺 🐴 🦄 🐝 🦋 🐌 🐞 🐢 🐍 🐙
      🐠 🐬 🐳 🦈 🐘 🦒 🐑 🌍 ☀️ 🌙 ⭐ 🌟 🌈 ⛅ ☁️ 🌧️ ⛈️ ⚡ ❄️ ⛄ 🌬️ 🔥 💧 🌊 🌱 🌲 🌴 🌵 🍀 🍁`),
  },
  {
    key: 'emoji.categories.food',
    tab: '🍕',
    emojis: list(`
      🍎 🍐 🍊 🍋 🍌 🍉 🍇 🍓 🍒 🍑 🥭 🍍 🥥 🥝 🍅 🥑 🥦 🌽 🥕 🥔 🍞 🥐 🥖 🧀 🥚 🍳 🥞 🥓 🍗 🍔
      🍟 🍕 🌭 🥪 🌮 🥗 🍝 🍜 🍣 🥘 🍦 🍩 🍪 🎂 🍰 🍫 🍬 🍭 ☕ 🍵 🥤 🧃 🍺 🍷 🥂 🍽️ 🍴 🥄 🧂 🍯`),
  },
  {
    key: 'emoji.categories.activities',
    tab: '⚽',
    emojis: list(`
      ⚽ 🏀 🏈 ⚾ 🎾 🏐 🏉 🎱 🏓 🏸 🥅 🏒 🏏 ⛳ 🏹 🎣 🥊 🥋 ⛸️ 🎿 🚴 🏊 🏆 🥇 🥈 🥉 🏅 🎮 🕹️ 🎲
      🧩 ♟️ 🎯 🎳 🎼 🎶 🎤 🎧 🎸 🎹 🎻 🥁 🎨 🎭 🎬 🎉 🎊 🎈 🎁 🎆`),
  },
  {
    key: 'emoji.categories.objects',
    tab: '💡',
    emojis: list(`
      💡 📱 💻 ⌨️ 🖥️ 🖨️ 📷 📹 📺 🎙️ 🔋 🔌 🔦 💾 ☎️ ⌚ ⏰ ⏳ 📅 📆 📌 📎 ✂️ 📏 📁 📊 🗑️ 🔑 🔒 🔓
      🔨 🔧 ⚙️ 🧰 💊 💉 🩺 🩹 🚗 🚕 🚌 🚲 🚆 🚢 ✈️ 🚀 💰 💶 💳 💎 ⚖️ 📚 📖 📝 ✏️ 🖊️ ✉️ 📧 📦 📮
      ✅ ❌ ⚠️ ❓ ❗ 💯 🔔 🔕 📢 🎵`),
  },
] as const;
