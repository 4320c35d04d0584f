/**
 * A friendship in messages. A blank line begins another day; "<" is the friend and ">" the owner of
 * the account. "^2" answers the message two lines before, and "[beach]" sends that picture.
 */
export const LONG_CONVERSATION = `
> ¡Marta! Por fin te encuentro aquí
< ¡Hola! Qué bien, ya me estaba cansando de los correos
> Yo también. ¿Cómo va la casa nueva?
< Llena de cajas. Ayer cené encima de una
> ¿Y los vecinos?
< La de enfrente me trajo un bizcocho el primer día
>^1 Eso es empezar con buen pie
< El de arriba toca el trombón
> Vaya. ¿Bien, al menos?
< Digamos que le pone ganas
> Jajaja, ánimo
< Cuando tenga sillas te invito a cenar

> ¿Has encontrado ya la cafetera?
< En la caja de los zapatos, no preguntes
> No pregunto
< Oye, ¿tú tenías un taladro?
> Tengo el de mi padre. Pesa como un muerto, pero funciona
< ¿Me lo dejas el fin de semana? Tengo que colgar dos estanterías
> Claro. Te lo llevo el sábado y te ayudo
< Eres un sol
> Compra tacos del ocho, que siempre faltan
< Apuntado: tacos del ocho y algo para merendar

< ¿Estás en camino?
> Salgo ahora. ¿Qué número era?
< El 14, segundo izquierda. El timbre no va, llama por aquí
> Estoy abajo
< Voy

> Al final las estanterías quedaron casi rectas
< Casi es la palabra
> El suelo está torcido, no es culpa nuestra
<^1 Esa es la versión que voy a contar yo también
< He puesto los libros y no se ha caído nada
> Dale tiempo
< Qué poca fe
> Te has quedado con mi taladro, por cierto
< Está de rehén hasta que vuelvas a cenar

< ¿Te acuerdas de la tarta que hizo mi hermana en verano?
> ¿La de frambuesas? Todavía sueño con ella
< He conseguido la receta
> ¿Y a qué esperas?
< Está en el horno
> Quiero pruebas
<[cake] Aquí la tienes
>^1 Madre mía, qué pinta
< Se ha hundido un poco por el centro, por eso la he fotografiado de lado
> Un truco de profesional
< Te guardo un trozo, pero ven pronto, que no respondo
> Llego en veinte minutos

> La tarta, de diez
< Gracias, gracias. El secreto es dejar la mantequilla fuera desde por la mañana
> ¿Me pasas la receta?
< La saqué de aquí: https://www.example.org/recetas/tarta-de-frambuesas
> Guardada. A ver si me atrevo el domingo
< Si se te hunde, ya sabes: la foto de lado

> Informe de daños: la tarta se ha hundido
< ¿Mucho?
> Como un volcán
< Rellénala de nata y di que es así
>^1 Hecho. Mi madre dice que es la mejor que he hecho nunca
< ¿Cuántas habías hecho?
> Una
< Pues técnicamente es verdad

< ¿Qué haces el puente de mayo?
> De momento nada. ¿Por?
< Nia y Omar quieren ir a Lisboa y me han preguntado si me apunto
> ¿En avión?
< En tren, que Omar no soporta los aeropuertos
> Son un montón de horas
< Con parada en Mérida para comer. Suena mejor así, ¿a que sí?
> Bastante mejor
< Entonces, ¿te vienes?
> Déjame mirar lo del trabajo y te digo mañana

> Me dan el viernes libre
< ¡Bien! Se lo digo a los demás
> ¿Dónde dormimos?
< Nia ha encontrado un piso en Alfama con una terraza minúscula
> ¿Cuánto?
< Sale a 38 por persona y noche
> Me parece bien. ¿Hay que pagar ya?
< La mitad. Lo adelanta ella y hacemos cuentas al final
>^1 Perfecto, dile que gracias
< Nos ha hecho una lista de sitios, espera
< https://www.example.org/guias/lisboa-a-pie
> Qué organizada es esta mujer
< Tiene una hoja de cálculo
> Por supuesto que la tiene

< ¿Tú sabes algo de portugués?
> «Obrigado» y «pastel de nata»
< Con eso sobrevives
> También sé decir «más despacio, por favor», pero en italiano
< Muy útil
> Nunca se sabe

< Me ha llamado la del trombón
> ¿No era un vecino?
< Es la madre del vecino. Que si me molesta
> ¿Y qué le has dicho?
< Que no, que toca muy bien
> Marta
< Ya, ya lo sé. Ahora ensaya también por las mañanas
>^2 Esto te lo has buscado tú sola
< Voy a comprar tapones

> ¿Cómo fue la entrevista?
< Creo que bien. Eran tres y uno no dijo nada en toda la hora
> Ese es el que decide
< Gracias por los ánimos
> Lo digo en serio, seguro que le has gustado
< Me preguntaron qué haría si un cliente se enfada
> ¿Y?
< Les conté lo de las cajas de tu primo
> No puede ser
< Se rieron los tres
> Entonces el puesto es tuyo
< Me dicen algo el jueves

< Es jueves y no me llaman
> Son las nueve y cuarto de la mañana
< ¿Y?
> Respira
< He limpiado la nevera
> Aprovecha y limpia el horno
< También lo he limpiado
> Sal a dar un paseo, que el teléfono va contigo

< ¡ME HAN COGIDO!
> ¡Lo sabía! ¡Enhorabuena!
< Empiezo el día 3
> Esto hay que celebrarlo
< El sábado, en casa. Ya tengo cuatro sillas
>^1 ¿Cuatro? Qué lujo
< La quinta persona se sienta en la caja de siempre
> Llevo yo el vino
< Y devuélveme el molde de la tarta, ladrón
> Cuando me devuelvas el taladro

> ¿Llegaste bien anoche?
< Si estaba en mi casa
> Es verdad. Qué noche
< Omar se dejó el paraguas y Nia un zapato
> ¿Un zapato?
< Yo tampoco lo entiendo
> ¿Y cómo volvió a casa?
< Dice que no se acuerda, pero que llegó

< Hoy he visto la película que me dijiste
> ¿La del faro?
< Sí. No he entendido el final
> Nadie entiende el final
< ¿Él está muerto o no?
> Yo creo que el faro no existe
< ¿Cómo que no existe?
> Piénsalo: nadie más sube nunca
<^1 Ahora tengo que verla otra vez
> De nada
< Te odio un poco

> ¿Has visto el tiempo para el domingo?
< Sol y diecinueve grados
> ¿Nos vamos al monte?
< ¿A qué hora hay que levantarse?
> A las siete
< Entonces no
> ¿A las ocho?
< Trato hecho
> Lleva botas, que ha llovido
< ¿Valen las zapatillas viejas?
> No
< Pues botas

>[mountains] Por si se te había olvidado lo bonito que estaba
< Qué maravilla. Y qué agujetas
> ¿Dónde?
< Hasta en las pestañas
>^1 Eso es de reírte, no de andar
< El bocadillo en la cima valió la pena
> La próxima, la ruta larga
< La próxima, el teleférico
> No hay teleférico
< Pues que lo pongan

< Primer día de trabajo
> ¿Qué tal?
< Tengo una mesa junto a la ventana y una planta que se llama Ramón
> ¿La planta venía con nombre?
< Con nombre y con instrucciones de riego
> ¿Y la gente?
< Muy maja. El que no decía nada en la entrevista es mi jefe
> ¿Qué te dije?
< Que sí, que tenías razón. No te acostumbres
> Demasiado tarde

< ¿Tienes el número de un fontanero?
> ¿Qué ha pasado?
< El grifo de la cocina hace ruido de ballena
> Antes de llamar a nadie, cierra la llave de paso
< ¿Cuál es?
> Debajo del fregadero, la de la izquierda
< Ya no suena
> Será la junta. Son dos euros, te la cambio el viernes
<^1 ¿Tú sabes hacer eso?
> He visto un vídeo
< Me tranquiliza muchísimo

> El grifo no gotea, que conste
< Conste. Has salvado a la ballena
> ¿Compraste los billetes del tren?
< Mañana abren la venta
> Pon una alarma, que vuelan
< Tres alarmas he puesto

< Tengo los billetes
> ¡Bien! ¿Asientos juntos?
< Los cuatro con mesa
> Llevo las cartas
< Omar hace trampas
> Omar cree que nadie se da cuenta
< Salimos a las 8:25, estación central
> ¿Quedamos a las ocho en la puerta grande?
< Mejor menos diez, que nos conocemos
>^1 Menos diez. Prometido

> ¿Qué tiempo hace en Lisboa?
< Nubes y claros. Lleva una chaqueta
> ¿Y bañador?
< El agua está a dieciséis grados
> Eso no es un no
< Llévalo, pero no pienso hacerte de socorrista

< Mañana es el día
> Tengo la maleta hecha desde ayer
< Yo he metido tres libros y ningún calcetín
> Aún estás a tiempo
< Voy. Gracias por recordármelo
> Descansa, que hay que madrugar
< Buenas noches

< ¿Dónde estás?
> Llegando, veo la puerta
< Omar ya está aquí. OMAR
> Milagro
< Nia trae café para todos
> La quiero

<[beach] Mira qué vistas desde el chiringuito
> ¿Has bajado sin mí?
< Estabas dormido como un tronco
> ¡Son las nueve!
< Las diez y media. Te hemos guardado un pastel de nata
>^1 Uno solo, me imagino
< Eran seis. Éramos tres. Haz cuentas
> Bajo ya

< ¿Has llegado a casa?
> Ahora mismo. Qué viaje más bonito
< Ya echo de menos la terraza minúscula
> Y yo el café de la esquina
< Nia ha mandado las cuentas: te debo cuatro euros con veinte
> Págame en tarta
< Hecho
>[city] La última noche, desde el mirador
<^1 Esta la voy a imprimir
> Te la mando en grande si quieres
< Sí, por favor. Para la pared de las estanterías torcidas
> Casi rectas
< Casi rectas

> ¿Qué tal la vuelta al trabajo?
< Ramón ha echado una hoja nueva
> Te ha echado de menos
< Eso le he dicho a mi jefe. No se ha reído
> Por dentro sí
< He traído pasteles para todos y ahora soy la favorita
> Así se hace

< ¿Tú lees el periódico del barrio?
> A veces. ¿Por qué?
< Sale mi vecino. Da un concierto en la plaza
> ¿El del trombón?
< El mismo: https://www.example.org/barrio/concierto-de-trombon
> Tenemos que ir
< He ensayado con él todas las mañanas sin querer, me sé el programa entero
>^1 Deberías salir a saludar
< El sábado a las siete. Yo guardo sitio
> Allí estaré

> Oye, tocó de maravilla
< ¿Verdad? Casi lloro
> Casi
< Bueno, lloré. Me ha regalado una entrada para el próximo
> Ya tienes amigo nuevo
< Y he tirado los tapones
> Eso sí que es amistad

< Este fin de semana cumple años mi hermana
> ¿La de la tarta?
< La misma. Y quiere que le haga yo una a ella
> Qué presión
< ¿Me ayudas?
> ¿El viernes por la tarde?
< A las seis. Trae el molde, que todavía lo tienes tú
>^1 No sé de qué molde me hablas
< El del armario de arriba, detrás de las sartenes
> ¿Cómo sabes eso?
< Lo vi cuando fui a por sal
> Está bien. Molde, mantequilla y paciencia

> ¿Le gustó?
< Repitió dos veces y se llevó lo que sobraba
> ¿No se hundió?
< Ni un milímetro. Me dijo que soy su digna heredera
> Habrá que repetir, por si fue suerte
< Cuando quieras. Tengo frambuesas para un regimiento

< ¿Qué planes tienes para el verano?
> Ninguno todavía. ¿Y tú?
< Nia habla de los Pirineos, Omar de no moverse del sofá
> Hay un punto medio
< ¿Cuál?
> Un sofá en los Pirineos
<^1 Se lo propongo ahora mismo
> Que lo ponga Nia en la hoja de cálculo
< Ya tiene una pestaña nueva. No es broma
> Nunca lo es

< Te he dejado el taladro en la portería
> ¡No me lo creo!
< Después de todo este tiempo
> Casi me da pena
< Si quieres me lo vuelvo a llevar
> Ni se te ocurra
< Por cierto, ¿cenas el jueves en casa? Ya tengo seis sillas
`;
